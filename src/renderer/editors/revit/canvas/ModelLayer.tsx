import { useEffect, useMemo, useState } from 'react';
import { HostModelView3D } from '../../../models/live/HostModelView3D';
import { identityIdCodec } from '../../../models/live/idCodec';
import { useRevit, useRevitEditor } from '../editorContext';
import { optimisticElements } from '../edits/optimisticEdits';
import { activeRevitView, activeViewOverrides, revitViewControlsDefault } from '../store/readers';
import { useElevationSide } from './elevationSide';

/**
 * The 3D model with the selection and hidden elements of the editor. It stays loaded while another view is
 * active.
 */
export function ModelLayer({ isShown }: { readonly isShown: boolean }) {
  const { src, store, model, bindModel, drawn } = useRevitEditor();
  const isReady = useRevit(({ phase }) => phase === 'ready');
  const selected = useRevit((state) => state.selected);
  const refresh = useRevit((state) => state.modelRefresh);
  const areaSelect = useRevit((state) => state.areaSelect);
  const deleted = useRevit((state) => optimisticElements(state).hidden);
  const { hidden, isolated, reveal } = useRevit(activeViewOverrides);
  const visualStyle = useRevit(
    (state) => revitViewControlsDefault(state, activeRevitView(state)).visualStyle,
  );
  const detailLevel = useRevit(
    (state) => revitViewControlsDefault(state, activeRevitView(state)).detailLevel,
  );
  const absent = useMemo(() => new Set([...deleted, ...(reveal ? [] : hidden)]), [deleted, hidden, reveal]);
  const alone = useMemo(() => (isolated && !reveal ? new Set(isolated) : null), [isolated, reveal]);
  const now = useMemo(
    () => ({ selected, hidden: absent, isolated: alone, visualStyle, detailLevel }),
    [selected, absent, alone, visualStyle, detailLevel],
  );
  // Changes made in other views are applied only when the model is visible, because rendering a large model
  // is slow.
  const [look, setLook] = useState(now);
  if (isShown && look !== now) setLook(now);

  const { side } = useElevationSide();
  useEffect(() => (isShown ? () => store.getState().hover(null) : undefined), [store, isShown]);
  const hasModel = useRevit((state) => state.modelReady);
  useEffect(() => {
    if (hasModel) model()?.setSideView(side);
  }, [model, hasModel, side]);

  return (
    <HostModelView3D
      ref={(view) => (view ? bindModel(view) : undefined)}
      src={src}
      app="revit"
      idCodec={identityIdCodec}
      enabled={isReady}
      visible={isShown}
      {...look}
      onPick={(id, additive) => store.getState().pick(id, additive)}
      onHover={store.getState().hover}
      onReadyChange={store.getState().setModelReady}
      onLoadChange={store.getState().setModelLoad}
      refreshToken={refresh}
      areaSelect={areaSelect}
      onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
      onViewChange={() => drawn.emit()}
    />
  );
}
