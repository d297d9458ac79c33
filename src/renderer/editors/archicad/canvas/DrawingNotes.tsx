import { RotateCw } from 'lucide-react';
import { useMemo } from 'react';
import { BusyRing } from '../../../kit/loading/BusyRing';
import type { PlanScene } from '../../../plans/planTypes';
import { DrawingNote, DrawingWarnings, EmptyDrawing } from '../../kit/DrawingNote';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { useReadingProgress } from '../root/readingProgress';
import { activeView, drawingWarnings, isWorksheetView, viewName } from '../store/readers';

/** Notes about the active view, along the edges of the drawing. */
export function DrawingNotes() {
  return (
    <div className="pointer-events-none absolute inset-0 flex flex-col justify-between gap-2 p-3 text-xs">
      <div className="flex items-start gap-2">
        <ReadingNote />
        <span className="flex-1" />
        <ViewNote />
      </div>
      <DrawingWarnings lines={useArchicadSelector(drawingWarnings)} />
    </div>
  );
}

/** Note shown while the whole project is being read, or if some elements can't be read exactly. */
function ReadingNote() {
  const isRefreshing = useArchicadSelector((state) => state.refreshing);
  const { message, hint } = useReadingProgress();
  const inexactCount = useArchicadSelector((state) => state.pendingPolygons);
  if (isRefreshing) {
    return (
      <DrawingNote title={hint ?? 'Reading the whole project again from Archicad'}>
        <BusyRing className="size-3" />
        <span className="truncate">{message ?? 'Refreshing from Archicad…'}</span>
      </DrawingNote>
    );
  }
  if (inexactCount === 0) return null;
  const elements =
    inexactCount === 1 ? '1 changed element is' : `${inexactCount.toLocaleString()} changed elements are`;
  return (
    <DrawingNote title="Archicad gives the exact floor-plan shapes only while its floor plan window is in front.">
      <span className="truncate">{elements} drawn roughly until the floor plan is in front in Archicad</span>
    </DrawingNote>
  );
}

/** State of a section, worksheet or layout, whose drawing comes from Archicad. */
function ViewNote() {
  const { navigator } = useArchicad();
  const view = useArchicadSelector(activeView);
  const isLoading = useArchicadSelector(
    ({ databases }) => view?.kind === 'database' && databases.get(view.databaseId)?.status === 'loading',
  );
  if (view?.kind !== 'database') return null;
  if (isLoading) {
    return (
      <DrawingNote>
        <BusyRing className="size-3" /> Reading the view from Archicad…
      </DrawingNote>
    );
  }
  if (isWorksheetView(view)) return null;
  return (
    <button
      type="button"
      title="Draw the view afresh in Archicad (its window comes to the front for a moment)"
      className="pointer-events-auto flex h-6 items-center gap-1.5 rounded-full bg-raised px-2.5 text-ink-2 shadow-sm hover:text-ink"
      onClick={() => navigator.rebuildView(view)}
    >
      <RotateCw aria-hidden="true" className="size-3" /> Rebuild
    </button>
  );
}

/**
 * Whether the active section or elevation shows no element of the project. Archicad may still draw level
 * lines in it.
 */
function useShowsNothing(): boolean {
  const elements = useArchicadSelector(({ plan }) => plan?.elements);
  const drawing = useArchicadSelector((state) => {
    const view = activeView(state);
    return view?.kind === 'database' ? state.databases.get(view.databaseId)?.view : undefined;
  });
  return useMemo(() => {
    if (!drawing || !elements || !/Section|Elevation/.test(drawing.kind)) return false;
    const drawn = new Set(drawing.elements.map(({ guid }) => guid));
    return !elements.some(({ guid }) => drawn.has(guid));
  }, [drawing, elements]);
}

/** Message in the middle of an empty view. `scene` is null until the view has been read. */
export function EmptyNote({ scene }: { readonly scene: PlanScene | null }) {
  const view = useArchicadSelector(activeView);
  const name = useArchicadSelector(({ plan }) => view && viewName(view, plan));
  const isTooling = useArchicadSelector(({ modifyTool, drawTool }) => (modifyTool ?? drawTool) !== null);
  const message = useArchicadSelector(({ databases }) =>
    view?.kind === 'database' ? databases.get(view.databaseId)?.message : undefined,
  );
  const showsNothing = useShowsNothing();
  const texts = () => {
    if (!scene) return message ? [message] : [];
    if (showsNothing) {
      return [
        `Nothing in ${name}`,
        'It cuts and shows no element of the project. Move its line in Archicad.',
      ];
    }
    if (scene.count > 0 || isTooling) return [];
    if (view?.kind === 'plan') {
      return [`Nothing on ${name}`, 'No element of the project is shown on this story.'];
    }
    return isWorksheetView(view)
      ? ['This worksheet is empty', 'Draw in it with Fill, Line, Arc, Polyline, Spline and Text.']
      : [];
  };
  const [title, advice] = texts();
  return title ? <EmptyDrawing title={title} detail={advice} /> : null;
}
