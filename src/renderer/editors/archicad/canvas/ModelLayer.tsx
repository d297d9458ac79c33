import { useMemo } from 'react';
import { uuidToIfcGuid } from '../../../../shared/cad/ifcGuid';
import { HostModelView3D } from '../../../models/live/HostModelView3D';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { areaSelectionMode } from '../picking/areaSelection';
import { ZOOM_SENSITIVITY } from './DrawingLayer';
import { ViewAnnotations } from './ViewAnnotations';

/**
 * 3D view of the project, which shares its selection with the plan. It continues to load while another view
 * is active.
 */
export function ModelLayer({ isShown }: { readonly isShown: boolean }) {
  const { src, store, bindModel, drawn } = useArchicad();
  const isLoading = useArchicadSelector(({ phase }) => phase === 'loading');
  const selected = useArchicadSelector((editor) => editor.selected);
  const tool = useArchicadSelector((editor) => editor.tool);
  const story = useArchicadSelector(({ plan, story3d }) =>
    plan?.stories.find(({ index }) => index === story3d),
  );
  const storyFilter = useMemo(() => {
    if (!story) return null;
    const ifcId = story.ifcId && uuidToIfcGuid(story.ifcId);
    return { name: story.name, ...(ifcId && { ifcId }) };
  }, [story]);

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
        onLoadChange={store.getState().setModelLoad}
        onShown={store.getState().setModelRevision}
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
