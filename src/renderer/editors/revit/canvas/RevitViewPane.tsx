import { cn } from '../../../kit/cn';
import { HostStatePanel } from '../../kit/HostStatePanel';
import { runningRevitTool } from '../commands/table';
import { OpenDialogs } from '../dialogs/OpenDialogs';
import { useRevit, useRevitEditor } from '../editorContext';
import { activeRevitView, isPlanKind } from '../store/readers';
import { DrawingNotes } from './DrawingNotes';
import { ElevationSideContext, useNewElevationSide } from './elevationSide';
import { ModelLayer } from './ModelLayer';
import { RevitElevationPicker } from './RevitElevationPicker';
import { RevitImageView } from './RevitImageView';
import { RevitPlanView } from './RevitPlanView';
import { RevitTextEditor } from './RevitTextEditor';
import { ViewAnnotations } from './ViewAnnotations';

/** The active view: a plan, the 3D model or an image created by Revit. */
export function RevitViewPane() {
  const isReady = useRevit(({ phase }) => phase === 'ready');
  const view = useRevit(activeRevitView);
  const openViews = useRevit((state) => state.openViews);
  const is3d = view?.kind === '3d';
  const elevationSide = useNewElevationSide();
  return (
    <ElevationSideContext value={elevationSide}>
      <div data-drawing className="@container/pane relative min-h-0 flex-1 overflow-hidden bg-canvas">
        {isReady && view && isPlanKind(view.kind) && <RevitPlanView key={view.id} view={view} />}
        {isReady && (
          <div inert={!is3d} className={cn('absolute inset-0', !is3d && 'invisible')}>
            <ModelLayer isShown={is3d} />
          </div>
        )}
        {isReady && is3d && <RevitElevationPicker />}
        {/* Revit takes seconds to create an image, so the images of all open views stay loaded. */}
        {openViews.map(
          (open) =>
            open.kind === 'image' && (
              <div
                key={open.id}
                inert={open !== view}
                className={cn('absolute inset-0', open !== view && 'invisible')}
              >
                <RevitImageView view={open} visible={isReady && open === view} />
              </div>
            ),
        )}
        {isReady ? (
          <>
            {view?.kind !== 'image' && <ViewAnnotations />}
            <DrawingNotes />
          </>
        ) : (
          <Loading />
        )}
        <RevitTextEditor />
        {isReady && <ToolDialog />}
        <OpenDialogs />
      </div>
    </ElevationSideContext>
  );
}

function ToolDialog() {
  const Dialog = useRevit(runningRevitTool)?.Dialog;
  const placement = useRevit((state) => state.placement);
  const updatePlacement = useRevit((state) => state.updatePlacement);
  if (!Dialog || !placement) return null;
  return (
    <Dialog
      values={placement.values}
      set={(changes) => updatePlacement(({ values }) => ({ values: { ...values, ...changes } }))}
    />
  );
}

function Loading() {
  const { src, retry } = useRevitEditor();
  const line = useRevit(({ progressLines }) => progressLines.at(-1));
  return (
    <div className="absolute inset-0">
      <HostStatePanel
        {...{ src, phase: 'loading', prepared: null, error: null }}
        app="revit"
        message={line ?? 'Reading the model from Revit…'}
        isRestartable
        onRetry={retry}
      />
    </div>
  );
}
