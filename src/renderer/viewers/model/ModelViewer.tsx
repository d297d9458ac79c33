import { Plus } from 'lucide-react';
import { useRef } from 'react';
import type { ViewerProps } from '../../app/tabs/viewer';
import { addElementsToChat } from '../../chat/client/nextMessage';
import { useTabKeys } from '../../kit/commands/keys';
import { ViewerFrame } from '../../kit/controls/toolbar';
import { ErrorState } from '../../kit/loading/states';
import { ModelStatePanel } from '../../models/viewer/ModelStatePanel';
import { useModelView } from '../../models/viewer/modelView';
import { SelectionTray } from '../../models/viewer/SelectionTray';
import { selectionAfterClick } from '../../models/viewer/selectionAfterClick';
import { useLoadedModel } from '../../models/viewer/useLoadedModel';
import { useModelViewport } from '../../models/viewer/useModelViewport';
import { usePicking } from '../../models/viewer/usePicking';
import { useShownModel } from '../../models/viewer/useShownModel';
import { ModelToolbar } from './ModelToolbar';

/** Maximum number of meshes up to which the element below the pointer is highlighted. */
const HOVER_PICK_MESH_LIMIT = 20_000;

/** Shows a 3D model. The user can move through it, cut it into plans, and select elements for the agent. */
export function ModelViewer({ tab }: ViewerProps) {
  const frameRef = useRef<HTMLDivElement>(null);
  const surfaceRef = useRef<HTMLElement>(null);
  const { viewport, failed } = useModelViewport(surfaceRef);
  const { state, retry, loadAnyway } = useLoadedModel(tab, viewport);
  const loaded = state.phase === 'ready' ? state.model : null;
  const [view, changeView] = useModelView(tab, loaded);
  const { mode, selection } = view;
  const select = (ids: readonly string[]) => changeView({ selection: ids });
  useShownModel(viewport, loaded, tab, view);
  usePicking(viewport, loaded?.scene ?? null, {
    onPick: (id, additive) => select(selectionAfterClick(selection, id, additive)),
    hovers: (loaded?.model.meshCount ?? 0) <= HOVER_PICK_MESH_LIMIT,
  });

  useTabKeys(frameRef, ({ key }) => {
    const clears = key === 'Escape' && selection.length > 0;
    if (clears) select([]);
    return clears;
  });

  const elements = selection.flatMap((id) => loaded?.scene.byId.get(id)?.ref ?? []);
  const [warning] = loaded?.model.warnings ?? [];
  return (
    <ViewerFrame ref={frameRef}>
      <ModelToolbar tab={tab} viewport={viewport} loaded={loaded} view={view} onView={changeView} />
      <div data-drawing className="group relative min-h-0 flex-1">
        <section ref={surfaceRef} aria-label={tab.title} className="absolute inset-0" />
        {loaded && <Crosshair />}
        <div className="pointer-events-none absolute inset-0 *:pointer-events-auto">
          {failed ? (
            <ErrorState title="WebGL is not available">
              3D models are drawn with it. Your graphics driver may need an update.
            </ErrorState>
          ) : (
            <ModelStatePanel src={tab.src ?? ''} state={state} onRetry={retry} onLoadAnyway={loadAnyway} />
          )}
        </div>
        {warning && (
          <p
            title={loaded?.model.warnings.join('\n')}
            className="absolute top-3 left-3 max-w-[calc(100%-1.5rem)] truncate rounded-full bg-raised px-2.5 text-sm text-warning shadow-sm"
          >
            {warning}
          </p>
        )}
        <SelectionTray
          elements={elements}
          onRemove={(removed) => select(selection.filter((id) => id !== removed))}
          onClear={() => select([])}
          onAdd={() => void addElementsToChat(tab, mode, elements)}
        />
      </div>
    </ViewerFrame>
  );
}

/** Shows keyboard users the point where Enter selects. */
function Crosshair() {
  return (
    <Plus
      aria-hidden="true"
      strokeWidth={1.5}
      className="pointer-events-none absolute inset-0 m-auto hidden size-6 text-focus group-has-[canvas:focus-visible]:block"
    />
  );
}
