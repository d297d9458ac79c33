import { useEffect, useMemo } from 'react';
import { HostModelView3D } from '../../../models/live/HostModelView3D';
import { identityIdCodec } from '../../../models/live/idCodec';
import { useRevit, useRevitEditor } from '../editorContext';
import { drawnAhead } from '../store/ahead';
import { activeRevitView, activeViewOverrides, revitViewControlsDefault } from '../store/views';

/** The model in 3D, with the selection of the plans. */
export function ModelLayer() {
  const { src, store, model, bindModel, drawn } = useRevitEditor();
  const isReady = useRevit(({ phase }) => phase === 'ready');
  const selected = useRevit((state) => state.selected);
  const refresh = useRevit((state) => state.modelRefresh);
  const areaSelect = useRevit((state) => state.areaSelect);
  const deleted = useRevit((state) => drawnAhead(state).hidden);
  const { hidden, isolated, reveal } = useRevit(activeViewOverrides);
  const visualStyle = useRevit(
    (state) => revitViewControlsDefault(state, activeRevitView(state)).visualStyle,
  );
  const detailLevel = useRevit(
    (state) => revitViewControlsDefault(state, activeRevitView(state)).detailLevel,
  );
  const absent = useMemo(() => new Set([...deleted, ...(reveal ? [] : hidden)]), [deleted, hidden, reveal]);
  const alone = useMemo(() => (isolated && !reveal ? new Set(isolated) : null), [isolated, reveal]);

  // Heights are picked on an elevation.
  const isLevelTool = useRevit(({ tool }) => tool === 'level');
  const sideView = useRevit((state) => state.sideView);
  useEffect(() => {
    if (!isLevelTool) return;
    store.setState(({ sideView: side }) => ({ sideView: side ?? 'south' }));
    return () => store.setState({ sideView: null });
  }, [store, isLevelTool]);
  useEffect(() => () => store.setState({ hovered: null }), [store]);
  const isShown = useRevit((state) => state.modelReady);
  useEffect(() => {
    if (isShown) model()?.setSideView(sideView);
  }, [model, isShown, sideView]);

  return (
    <HostModelView3D
      ref={(view) => (view ? bindModel(view) : undefined)}
      src={src}
      app="revit"
      idCodec={identityIdCodec}
      enabled={isReady}
      visible
      selected={selected}
      hidden={absent}
      isolated={alone}
      visualStyle={visualStyle}
      detailLevel={detailLevel}
      onPick={(id, additive) => store.getState().pick(id, additive)}
      onHover={(hovered) => store.setState({ hovered })}
      onReadyChange={(modelReady) => store.setState({ modelReady })}
      refreshToken={refresh}
      areaSelect={areaSelect}
      onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
      onViewChange={() => drawn.emit()}
    />
  );
}
