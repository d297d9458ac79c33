import type { OpRotation } from '../../../../../shared/cad/archicad/operations';
import type { PlanDocument, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { drawRubberBand } from '../../../../plans/draw/overlays';
import { type DrawingSurface, planToScreen, setStroke, toScreenPixels } from '../../../../plans/draw/screen';
import type { ScreenPoint } from '../../../../plans/planTypes';
import { drawAngleArc } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type {
  ArchicadTool,
  ArchicadToolContext,
  ArchicadToolSpec,
  CopyMode,
  EditSpec,
} from '../../editorTypes';
import type { OpeningMoves } from '../../edits/openingSlides';
import { selectionCentre } from '../../geometry/outlines';
import { rotatePoint, roundCoord, snapAngle } from '../../geometry/points';
import { activePlan } from '../../store/readers';
import { scaleOf } from '../toolSession';
import { CLICK_PX, copyModeAfter, drawGhost, holdSelection, MIN_DISTANCE } from './heldSelection';

const CENTRE_REACH_PX = 14;
const MIN_ANGLE = 1e-6;

export interface TurnOptions {
  /** Default: the tool makes no copies of its own and suggests no centre. */
  readonly mode?: CopyMode;
  readonly hints: { readonly centre: string; readonly reference: string; readonly angle: string };
  /** Returns why these elements can't be turned, or null. */
  refuse(moves: OpeningMoves): string | null;
  spec(rotation: OpRotation, copy: boolean): EditSpec;
  /** Returns the angles at which the preview shows the selection. */
  angles(angle: number): readonly number[];
}

/**
 * Creates a tool that turns the selection with three clicks: the centre, the start of the arc and its end.
 */
export function createTurn(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  options: TurnOptions,
): ArchicadTool {
  const { store, edits } = context;
  const held = holdSelection(context);
  const { hints } = options;
  let mode = options.mode ?? 'move';
  let centre: PlanPoint | null = null;
  let reference: PlanPoint | null = null;
  let cursor: PlanPoint | null = null;
  let shift = false;
  /** Copies that Archicad has not created yet. */
  let sent: readonly { readonly angle: number }[] = [];
  let lastCopyAt: ScreenPoint | null = null;

  let known: { readonly of: PlanDocument; readonly centre: PlanPoint | null } | null = null;
  function suggestedCentre(): PlanPoint | null {
    const plan = activePlan(store.getState());
    if (!options.mode || !plan) return null;
    if (known?.of !== plan) known = { of: plan, centre: selectionCentre(plan, held.ids) };
    return known.centre;
  }

  function follow({ point, raw, shift: isHeld }: ToolPointer): void {
    shift = isHeld;
    // Shift snaps the point to the axes, which would allow only every sixth of the 15° steps.
    cursor = shift && reference ? raw : point;
  }

  function angleNow(): number {
    if (!centre || !reference || !cursor) return 0;
    const turned = directionOf(centre, cursor) - directionOf(centre, reference);
    const toPointer = snapAngle(Math.atan2(Math.sin(turned), Math.cos(turned)), shift);
    const typed = context.typedValue();
    if (typed === null) return toPointer;
    // An angle without a sign turns towards the pointer.
    return ((typed > 0 && toPointer < 0 ? -typed : typed) * Math.PI) / 180;
  }

  function commit(angle: number, alt: boolean, screen?: ScreenPoint): void {
    if (!centre) return;
    const rotation = {
      origin: [roundCoord(centre.x), roundCoord(centre.y)],
      angle: roundCoord(angle),
    } as const;
    if (mode !== 'multiple') {
      context.exit();
      const copy = mode === 'copy' || alt;
      if (Math.abs(angle) >= MIN_ANGLE) void edits.runEdit(options.spec(rotation, copy), held.ids);
      return;
    }
    if (screen && lastCopyAt && pointDistance(screen, lastCopyAt) <= CLICK_PX) {
      context.exit();
      return;
    }
    if (Math.abs(angle) < MIN_ANGLE) return;
    lastCopyAt = screen ?? null;
    const copy = { angle };
    sent = [...sent, copy];
    const copySpec = {
      ...options.spec(rotation, true),
      keepSelection: true,
      label: 'Rotate & Multiply',
    };
    void held.sendCopy(copySpec).then(() => {
      sent = sent.filter((other) => other !== copy);
      context.redraw();
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start: () => options.refuse(held.openingMoves()) ?? undefined,
    down(pointer) {
      if (options.mode) mode = copyModeAfter(mode, pointer);
      const { point, raw, screen, alt } = pointer;
      if (!centre) {
        const middle = suggestedCentre();
        const isNear = middle && pointDistance(raw, middle) * scaleOf(context) <= CENTRE_REACH_PX;
        centre = isNear ? middle : point;
      } else if (!reference) {
        if (pointDistance(point, centre) >= MIN_DISTANCE) [reference, cursor] = [point, point];
      } else {
        follow(pointer);
        commit(angleNow(), alt, screen);
      }
    },
    move: follow,
    escape() {
      if (!centre || sent.length > 0 || lastCopyAt) return 'exit';
      if (reference) reference = null;
      else centre = null;
      return 'consumed';
    },
    anchor: () => (reference ? centre : null),
    types: 'angle',
    commitTyped() {
      commit(angleNow(), false);
      return reference !== null;
    },
    overlay(surface, scene) {
      const middle = centre ? null : suggestedCentre();
      if (middle) drawCentreMarker(surface, middle);
      if (!centre || !cursor) return;
      if (!reference) {
        drawRubberBand(surface, centre, cursor, '');
        return;
      }
      const origin = centre;
      const angle = angleNow();
      for (const turned of [...sent.map((copy) => copy.angle), ...options.angles(angle)]) {
        drawGhost(surface, scene, context, held.ids, (point) => rotatePoint(point, origin, turned));
      }
      drawRubberBand(surface, centre, reference, '');
      const end = context.typedValue() === null ? cursor : rotatePoint(reference, centre, angle);
      drawAngleArc(surface, centre, end);
      const degrees = context.typed() ?? String(Math.round((angle * 1800) / Math.PI) / 10);
      drawRubberBand(surface, centre, end, `${degrees.replace(/\s*°$/, '')}°`);
    },
    ui() {
      if (!centre) return { phase: 'centre', hint: hints.centre };
      if (!reference) return { phase: 'reference', hint: hints.reference };
      const copying = mode === 'multiple' ? ' [Rotate Multiple Copies]' : '';
      return { phase: 'angle', hint: hints.angle + copying };
    },
    onStoreChange: held.onStoreChange,
  };
}

const directionOf = (from: PlanPoint, to: PlanPoint) => Math.atan2(to.y - from.y, to.x - from.x);

/** Draws the marker for the centre of the selection, to which nearby clicks snap. */
function drawCentreMarker(surface: DrawingSurface, centre: PlanPoint): void {
  const { ctx, view, paper } = surface;
  const [x, y] = planToScreen(view, centre);
  toScreenPixels(surface);
  ctx.globalAlpha = 0.5;
  const colour = paper.dark ? 'rgb(150,150,155)' : 'rgb(120,120,125)';
  setStroke(ctx, colour, 16.5, []);
  ctx.beginPath();
  ctx.arc(x, y, 74.25, 0, 2 * Math.PI);
  ctx.stroke();
  setStroke(ctx, colour, 5, []);
  ctx.beginPath();
  ctx.moveTo(x - 66, y);
  ctx.lineTo(x + 66, y);
  ctx.moveTo(x, y - 66);
  ctx.lineTo(x, y + 66);
  ctx.stroke();
  ctx.globalAlpha = 1;
}
