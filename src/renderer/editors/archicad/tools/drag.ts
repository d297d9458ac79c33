import type { PlanPoint } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import type { PlanPointer, ScreenPoint } from '../../../plans/planTypes';
import { dragDetector } from '../../../plans/tools/clicks';
import { drawDistance, drawWallEndDimensions } from '../../../plans/tools/dimensionLines';
import { dragVector } from '../../../plans/tools/dragVector';
import { openingShapes } from '../../../plans/tools/openingShapes';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec, CopyMode } from '../editorTypes';
import { type FittedOpening, offsetsOf, slideOpenings, vectorOfLength } from '../edits/openingSlides';
import { doorHandOf } from '../geometry/openings';
import { roundCoord } from '../geometry/points';
import { CLICK_PX, copyModeAfter, drawMovedBy, holdSelection, MIN_DISTANCE } from './modify/heldSelection';
import { scaleOf } from './toolSession';

const DRAGS = {
  move: { ribbonId: 'edit.drag', label: 'Drag' },
  copy: { ribbonId: 'edit.dragCopy', label: 'Drag a Copy' },
  multiple: { ribbonId: 'edit.dragMultiple', label: 'Drag Multiple Copies' },
} as const;

const MIDDLE_REACH_PX = 10;

/**
 * Moves or copies the selection from one point to another. `seed` is the start of a drag that has already
 * begun.
 */
export function dragTool(seed?: PlanPointer, mode: CopyMode = 'move'): ArchicadToolSpec {
  return {
    tool: 'drag',
    ...DRAGS[mode],
    create: (context, spec) => createDrag(context, spec, mode, seed),
  };
}

/** Movement of the selection if the user released it now. */
interface Dragged {
  readonly movement: PlanPoint;
  /** Doors and windows that slide along their walls. */
  readonly openings: readonly FittedOpening[];
  readonly problem: string | null;
}

function createDrag(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  initialMode: CopyMode,
  seed?: PlanPointer,
): ArchicadTool {
  const { store, edits } = context;
  const selection = holdSelection(context);
  const { ids: selected, openingMoves } = selection;
  let mode = initialMode;
  let from: PlanPoint | null = seed?.plan ?? null;
  let to: PlanPoint | null = null;
  const drags = dragDetector();
  let held = { shift: false, alt: false };
  /** Copies that Archicad has not created yet, in a drag that makes several. */
  let copies: readonly Dragged[] = [];
  let lastCopyAt: ScreenPoint | null = null;

  const isCopy = () => mode !== 'move' || held.alt;

  function draggedTo(start: PlanPoint, point: PlanPoint): Dragged {
    const moves = openingMoves();
    const { slides, free } = moves;
    const isLone = slides.length === 1 && free.length === 0;
    const typed = context.typedValue();
    const toPointer = dragVector(start, point, held.shift && free.length > 0);
    const movement = typed === null ? toPointer : vectorOfLength(moves, toPointer, typed);
    const { fitted, problem } = slideOpenings(moves, [movement.x, movement.y], {
      scale: scaleOf(context),
      tolerancePx: isLone && typed === null ? MIDDLE_REACH_PX : 0,
      copy: isCopy(),
    });
    const openingOffset = isLone ? fitted[0]?.offset : undefined;
    // A single opening moves along its wall, regardless of where the pointer is.
    return {
      movement: openingOffset ? { x: openingOffset[0], y: openingOffset[1] } : movement,
      openings: fitted,
      problem,
    };
  }

  const currentDrag = () => (from && to ? draggedTo(from, to) : null);

  /**
   * Shows the selection at the pointer. Copies are drawn in `overlay` instead, because the originals stay
   * visible.
   */
  function show(): void {
    const dragged = isCopy() ? null : currentDrag();
    if (!dragged) {
      resetMoved();
      return;
    }
    const { movement, openings } = dragged;
    const moved =
      openings.length === 0
        ? { ids: selected, by: [movement.x, movement.y] as const }
        : { ids: selected, offsets: offsetsTo(dragged) };
    store.getState().setMoved(moved);
  }

  const offsetsTo = ({ movement, openings }: Dragged) =>
    offsetsOf(openingMoves(), [movement.x, movement.y], openings);

  function resetMoved(): void {
    if (store.getState().moved) store.getState().setMoved(null);
  }

  function drop(dragged: Dragged, screen?: ScreenPoint): void {
    if (mode === 'multiple') {
      dropCopy(dragged, screen);
      return;
    }
    if (dragged.problem) return;
    const copy = isCopy();
    context.exit();
    const by = vectorOf(dragged);
    if (by) void edits.runEdit({ op: 'ac.move', by, ...(copy && { copy }) }, selected);
  }

  function dropCopy(dragged: Dragged, screen?: ScreenPoint): void {
    if (screen && lastCopyAt && pointDistance(screen, lastCopyAt) <= CLICK_PX) {
      context.exit();
      return;
    }
    const by = vectorOf(dragged);
    if (dragged.problem || !by) return;
    lastCopyAt = screen ?? null;
    copies = [...copies, dragged];
    const copy = { op: 'ac.move', by, copy: true, keepSelection: true, label: 'Drag & Multiply' } as const;
    void selection.sendCopy(copy).then(() => {
      copies = copies.filter((other) => other !== dragged);
      context.redraw();
    });
  }

  function hold(pointer: ToolPointer, isPress: boolean): void {
    held = { shift: pointer.shift, alt: pointer.alt };
    if (isPress) mode = copyModeAfter(mode, pointer);
  }

  return {
    ...PLAIN_TOOL,
    spec,
    // A drag can start anywhere on an element, so there is no reference point that could snap.
    noSnaps: seed !== undefined,
    start: () => openingMoves().refusal ?? undefined,
    down(pointer) {
      hold(pointer, true);
      const { point, screen } = pointer;
      if (from) drop(draggedTo(from, point), screen);
      else {
        [from, to] = [point, point];
        drags.press(pointer);
      }
    },
    move(pointer) {
      hold(pointer, false);
      if (!from) return;
      to = pointer.point;
      show();
    },
    up(pointer) {
      hold(pointer, true);
      const isDrag = drags.release(pointer);
      if (from && isDrag) drop(draggedTo(from, pointer.point), pointer.screen);
    },
    escape() {
      if (!from || seed || lastCopyAt) return 'exit';
      from = null;
      resetMoved();
      return 'consumed';
    },
    anchor: () => from,
    commitTyped() {
      const dragged = currentDrag();
      if (!dragged || !vectorOf(dragged)) return false;
      drop(dragged);
      return true;
    },
    overlay(surface, scene) {
      for (const copy of copies) drawMovedBy(surface, scene, offsetsTo(copy));
      const dragged = currentDrag();
      if (!from || !dragged) return;
      if (isCopy()) drawMovedBy(surface, scene, offsetsTo(dragged));
      const { movement, openings } = dragged;
      for (const { slide, fit } of openings) {
        const { hit, along, width } = fit;
        if (dragged.problem) {
          const kind = slide.opening.kind === 'door' ? 'door' : 'window';
          const shapes = openingShapes(kind, fit, doorHandOf(slide.opening));
          drawPreviewShapes(surface, shapes, 'refused');
        }
        drawWallEndDimensions(surface, hit.a, hit.b, along - width / 2, along + width / 2);
      }
      const end = { x: from.x + movement.x, y: from.y + movement.y };
      drawDistance(surface, from, end, context.typed());
    },
    ui() {
      if (!from) return { phase: 'start', hint: 'Enter Drag Reference Point.' };
      const copying = mode === 'multiple' ? ' [Drag Multiple Copies]' : '';
      return {
        phase: 'end',
        hint: `Enter Drag-to Point.${copying}`,
        warning: currentDrag()?.problem ?? null,
      };
    },
    onStoreChange: selection.onStoreChange,
    dispose: resetMoved,
  };
}

function vectorOf({ movement }: Dragged) {
  return Math.hypot(movement.x, movement.y) < MIN_DISTANCE
    ? null
    : ([roundCoord(movement.x), roundCoord(movement.y), 0] as const);
}
