import { useEffect, useMemo, useRef } from 'react';
import { ifcGuidToUuid, uuidToIfcGuid } from '../../../../shared/cad/ifcGuid';
import { useViewerContext } from '../../../app/tabs/viewer';
import { ErrorState } from '../../../kit/states';
import type { SceneElement } from '../../../models/elements/SceneElement';
import { ModelStatePanel } from '../../../models/viewer/ModelStatePanel';
import { useModelView } from '../../../models/viewer/modelView';
import { useLoadedModel } from '../../../models/viewer/useLoadedModel';
import { useModelViewport } from '../../../models/viewer/useModelViewport';
import { usePicking } from '../../../models/viewer/usePicking';
import { useShownModel } from '../../../models/viewer/useShownModel';
import { useArchicad, useArchicadSelector } from '../editorContext';

/** After the last edit: an export takes Archicad a while. */
const REFRESH_DELAY_MS = 4000;

/** The project in 3D, with the selection of the plan. */
export function ModelLayer() {
  const tab = useViewerContext();
  return tab && <Model tab={tab} />;
}

function Model({ tab }: { readonly tab: NonNullable<ReturnType<typeof useViewerContext>> }) {
  const { store, bindModel } = useArchicad();
  const surface = useRef<HTMLElement>(null);
  const { viewport, failed } = useModelViewport(surface);
  useEffect(() => (viewport ? bindModel(viewport) : undefined), [viewport, bindModel]);
  const refresh = useArchicadSelector((editor) => editor.modelRefresh);
  // Under another name, since what was kept for the tab is old.
  const source = refresh === 0 ? tab : { ...tab, id: `${tab.id} ${refresh}` };
  const { state, retry, loadAnyway } = useLoadedModel(source, viewport !== null);
  const loaded = state.phase === 'ready' ? state.model : null;
  const [view] = useModelView(tab, loaded);
  const selected = useArchicadSelector((editor) => editor.selected);
  // The export names elements as IFC does.
  const selection = useMemo(() => selected.flatMap((guid) => uuidToIfcGuid(guid) ?? []), [selected]);
  useShownModel(viewport, loaded, tab, { ...view, selection });
  usePicking(viewport, loaded, (id, additive) =>
    store.getState().pick(id === null ? null : (ifcGuidToUuid(id) ?? id), additive),
  );

  const story = useArchicadSelector(({ plan, story3d }) =>
    plan?.stories.find(({ index }) => index === story3d),
  );
  useEffect(() => {
    const wanted = story?.ifcId && uuidToIfcGuid(story.ifcId);
    const isOnStory = ({ ref: { storeyId, storey } }: SceneElement) =>
      (!storeyId && !storey) || (storeyId ? storeyId === wanted : storey === story?.name);
    loaded?.scene.setFilter(story ? isOnStory : null);
    viewport?.requestRender();
  }, [loaded, viewport, story]);

  const isReady = loaded !== null;
  useEffect(() => {
    store.setState({ modelReady: isReady });
    return () => store.setState({ modelReady: false });
  }, [store, isReady]);

  const isStale = useArchicadSelector(({ stale3d }) => stale3d);
  const lastEditAt = useArchicadSelector((editor) => editor.lastEditAt);
  useEffect(() => {
    if (!isStale || !isReady) return;
    const wait = Math.max(0, lastEditAt + REFRESH_DELAY_MS - Date.now());
    const timer = setTimeout(() => store.getState().bumpModelRefresh(), wait);
    return () => clearTimeout(timer);
  }, [store, isStale, isReady, lastEditAt]);

  return (
    <div className="absolute inset-0 bg-canvas">
      <section ref={surface} aria-label={tab.title} className="absolute inset-0" />
      <div className="absolute inset-0 empty:hidden">
        {failed ? (
          <ErrorState title="WebGL is not available">
            3D models are drawn with it. Your graphics driver may need an update.
          </ErrorState>
        ) : (
          <ModelStatePanel src={tab.src ?? ''} state={state} onRetry={retry} onLoadAnyway={loadAnyway} />
        )}
      </div>
    </div>
  );
}
