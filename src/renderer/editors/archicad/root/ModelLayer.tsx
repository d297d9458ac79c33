import { useEffect, useMemo } from 'react';
import { uuidToIfcGuid } from '../../../../shared/cad/ifcGuid';
import { HostModelView3D } from '../../../models/live/HostModelView3D';
import { ViewAnnotations } from '../canvas/ViewAnnotations';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { areaSelectionMode } from '../picking/areaSelection';
import { ZOOM_SENSITIVITY } from './DrawingLayer';

/** After the last edit: an export takes Archicad a while. */
const REFRESH_DELAY_MS = 4000;

/** The project in 3D, with the selection of the plan. Behind another view it goes on loading. */
export function ModelLayer({ isShown }: { readonly isShown: boolean }) {
  const { src, store, bindModel, drawn } = useArchicad();
  const isLoading = useArchicadSelector(({ phase }) => phase === 'loading');
  const selected = useArchicadSelector((editor) => editor.selected);
  const tool = useArchicadSelector((editor) => editor.tool);
  const refresh = useArchicadSelector((editor) => editor.modelRefresh);
  const story = useArchicadSelector(({ plan, story3d }) =>
    plan?.stories.find(({ index }) => index === story3d),
  );
  const storyFilter = useMemo(() => {
    if (!story) return null;
    const ifcId = story.ifcId && uuidToIfcGuid(story.ifcId);
    return { name: story.name, ...(ifcId && { ifcId }) };
  }, [story]);

  const isReady = useArchicadSelector((editor) => editor.modelReady);
  const isStale = useArchicadSelector(({ stale3d }) => stale3d);
  const lastEditAt = useArchicadSelector((editor) => editor.lastEditAt);
  useEffect(() => {
    if (!isStale || !isReady || !isShown) return;
    const wait = Math.max(0, lastEditAt + REFRESH_DELAY_MS - Date.now());
    const timer = setTimeout(() => store.getState().bumpModelRefresh(), wait);
    return () => clearTimeout(timer);
  }, [store, isStale, isReady, isShown, lastEditAt]);

  return (
    <>
      <HostModelView3D
        ref={(view) => (view ? bindModel(view) : undefined)}
        src={src}
        enabled={!isLoading}
        visible={isShown}
        storyFilter={storyFilter}
        selected={selected}
        onPick={(id, additive) => store.getState().pick(id, additive)}
        onHover={store.getState().hover}
        onReadyChange={store.getState().setModelReady}
        refreshToken={refresh}
        zoomSensitivity={ZOOM_SENSITIVITY}
        areaSelect={tool === 'marquee'}
        onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
        boxMode={({ x0, x1 }) =>
          areaSelectionMode(x1 < x0 ? 'rtl' : 'ltr') === 'inside' ? 'inside' : 'touching'
        }
        onViewChange={() => drawn.emit()}
      />
      {isShown && <ViewAnnotations view="3d" />}
    </>
  );
}
