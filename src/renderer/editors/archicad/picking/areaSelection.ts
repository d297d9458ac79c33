import type { PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { pointDistance, signedArea } from '../../../../shared/geometry/rings';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { BoxDirection, PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import { drawPolygonPreview } from '../../../plans/draw/overlays';
import type { DrawingSurface } from '../../../plans/draw/screen';
import type { PlanPointer, PlanScene, ToolPointerHandlers } from '../../../plans/planTypes';
import { buildPlanScene } from '../../../plans/scene/buildPlanScene';
import { canvasScale } from '../../../plans/tools/canvasScale';
import { doubleClickDetector, nearPoint } from '../../../plans/tools/clicks';
import { stylesOf } from '../canvas/useShownScene';
import type { ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';
import { plannedChanges } from '../edits/optimisticEdits';
import { activeView } from '../store/readers';
import { ArchicadUiPrefs } from '../uiPrefs';
import { type AreaMode, elementsInArea } from './hitGeometry';

const NODE_APART_PX = 4;
const MIN_AREA = 1e-6;

/** The selection area that the user is drawing. */
interface OpenArea {
  readonly shape: 'polygon' | 'rotatedRect';
  readonly points: readonly PlanPoint[];
  readonly cursor: PlanPoint;
  /** Whether the area adds to the selection. */
  readonly additive: boolean;
  /** Whether the next release completes the area. */
  readonly ending: boolean;
}

export interface AreaSelection {
  /** Starts an area with a click. Returns "box" if the canvas draws the area itself. */
  begin(press: PlanPointer): 'box' | undefined;
  /** Starts an area with a drag. Returns false if the canvas draws the area itself. */
  dragStart(press: PlanPointer): boolean;
  readonly handlers: ToolPointerHandlers;
  /** Handles keys while an area is being drawn. Returns whether the key was used. */
  onKey(event: Pick<KeyboardEvent, 'key'>): boolean;
  overlay(surface: DrawingSurface): void;
  cancel(): void;
  /** Returns the elements that an area on the plan canvas selects. */
  take(scene: PlanScene, area: PlanRing, direction: BoxDirection, final: boolean): readonly string[];
  readonly end: Stop;
}

/**
 * Returns whether an area drawn in this direction selects all elements that it touches, or only those inside.
 */
export function areaSelectionMode(direction: BoxDirection): AreaMode {
  const { selectionMethod } = ArchicadUiPrefs.getState();
  if (selectionMethod !== 'direction') return selectionMethod;
  return direction === 'ltr' ? 'inside' : 'touch';
}

export function createAreaSelection(
  store: ArchicadEditorStore,
  canvas: () => PlanCanvasHandle | null,
): AreaSelection {
  const state = () => store.getState();
  const owner = new Owner('area selection');
  let open: OpenArea | null = null;
  const isDoubleClick = doubleClickDetector();
  const scale = () => canvasScale(canvas());

  function show(area: OpenArea): void {
    open = area;
    const { shape, points } = area;
    const draft = state().areaDraft;
    if (draft?.shape !== shape || draft.nodes !== points.length) {
      state().setAreaDraft({ shape, nodes: points.length });
    }
    canvas()?.redraw();
  }

  function openAt({ plan, shift }: PlanPointer): boolean {
    const shape = ArchicadUiPrefs.getState().selectionShape;
    if (shape === 'rectangle') return false;
    show({ shape, points: [plan], cursor: plan, additive: shift, ending: false });
    return true;
  }

  function cancel(): void {
    if (!open) return;
    open = null;
    canvas()?.setPreview(null);
    state().setAreaDraft(null);
  }

  function down(press: PlanPointer): void {
    if (!open) return;
    const { plan, shift } = press;
    const { shape, points } = open;
    const next = { ...open, cursor: plan, additive: open.additive || shift };
    const isDouble = isDoubleClick(press);
    const isEnd =
      shape === 'rotatedRect' ? points.length === 2 : isDouble || nearPoint(points[0], plan, scale());
    if (isEnd) show({ ...next, ending: shape === 'rotatedRect' || points.length >= 3 });
    else if (nearPoint(points.at(-1), plan, scale(), NODE_APART_PX)) show(next);
    else show({ ...next, points: [...points, plan] });
  }

  function move({ plan }: PlanPointer): void {
    if (!open) return;
    show({ ...open, cursor: plan });
    const outline = outlineOf(open, scale());
    const ids = outline.length >= 3 ? canvas()?.areaElements(outline, directionOf(open, scale())) : null;
    canvas()?.setPreview(ids ? new Set(ids) : null);
  }

  function finish(): void {
    if (!open) return;
    const { shape, points, additive } = open;
    const area = shape === 'polygon' ? points : outlineOf(open, scale());
    const ids =
      Math.abs(signedArea(area)) < MIN_AREA
        ? undefined
        : canvas()?.areaElements(area, directionOf(open, scale()), true);
    cancel();
    if (ids) state().pickMany(ids, additive);
  }

  // An area ends when the user changes the view or the tool.
  owner.own(
    store.subscribe((now, before) => {
      const isOver =
        now.tool !== before.tool ||
        now.activeViewId !== before.activeViewId ||
        (now.drawTool ?? now.modifyTool) !== null;
      if (open && isOver) cancel();
    }),
  );
  owner.own(cancel);

  return {
    begin: (press) => (openAt(press) ? undefined : 'box'),
    dragStart: openAt,
    handlers: {
      down,
      move,
      up: () => open?.ending && finish(),
      cancel,
      // The click has set the first corner.
      slip() {},
      escape: cancel,
    },
    onKey({ key }) {
      if (!open) return false;
      const { shape, points } = open;
      if (key === 'Enter') {
        if (shape === 'polygon' && points.length >= 3) finish();
      } else if (key === 'Backspace') {
        if (points.length > 1) show({ ...open, points: points.slice(0, -1), ending: false });
        else cancel();
      } else if (key !== 'Delete') return false;
      return true;
    },
    overlay(surface) {
      if (!open) return;
      const { scale } = surface.view;
      const { shape, points, cursor } = open;
      const isTurned = shape === 'rotatedRect' && points.length === 2;
      const mode = areaSelectionMode(directionOf(open, scale));
      const outline = outlineOf(open, scale);
      drawPolygonPreview(surface, outline, cursor, mode, isTurned ? points[0] : undefined);
    },
    cancel,
    take(scene, area, direction, final) {
      const mode = areaSelectionMode(direction);
      const shown = elementsInArea(scene, area, mode);
      const isOfAllStories =
        final && state().tool === 'marquee' && ArchicadUiPrefs.getState().marqueeStories === 'all';
      if (!isOfAllStories || activeView(state())?.kind !== 'plan') return shown;
      return [...new Set([...shown, ...elementsOnOtherStories(state(), scene, area, mode)])];
    },
    end: owner.end,
  };
}

function closes({ shape, points, cursor }: OpenArea, scale: number): boolean {
  return shape === 'polygon' && points.length >= 3 && nearPoint(points[0], cursor, scale);
}

function directionOf(area: OpenArea, scale: number): BoxDirection {
  const first = area.points[0] ?? area.cursor;
  const end = (closes(area, scale) && area.points.at(-1)) || area.cursor;
  return end.x < first.x ? 'rtl' : 'ltr';
}

function outlineOf(area: OpenArea, scale: number): PlanRing {
  const { shape, points, cursor } = area;
  if (shape === 'polygon') return closes(area, scale) ? points : [...points, cursor];
  const [a, b] = points;
  return a && b ? rotatedRectangle(a, b, cursor) : [...points, cursor];
}

/** Returns the rectangle with one side on the line from `a` through `b`. `corner` is opposite to `a`. */
function rotatedRectangle(a: PlanPoint, b: PlanPoint, corner: PlanPoint): PlanRing {
  const length = pointDistance(a, b) || 1;
  const ux = (b.x - a.x) / length;
  const uy = (b.y - a.y) / length;
  const along = (corner.x - a.x) * ux + (corner.y - a.y) * uy;
  const dx = ux * along;
  const dy = uy * along;
  return [a, { x: a.x + dx, y: a.y + dy }, corner, { x: corner.x - dx, y: corner.y - dy }];
}

function elementsOnOtherStories(
  state: ArchicadEditorState,
  { story }: PlanScene,
  area: PlanRing,
  mode: AreaMode,
): readonly string[] {
  const { plan, hiddenLayers, windowScale } = state;
  if (!plan) return [];
  const styles = stylesOf(plan, hiddenLayers);
  const filter = { hidden: new Set(plannedChanges(state, plan, null).deleted) };
  return plan.stories
    .filter(({ index }) => index !== story.index)
    .flatMap(({ index }) =>
      elementsInArea(buildPlanScene(plan, index, styles, filter, windowScale ?? undefined), area, mode),
    );
}
