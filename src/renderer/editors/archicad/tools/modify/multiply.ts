import type { OpVector } from '../../../../../shared/cad/archicad/operations';
import type { PlanPoint } from '../../../../../shared/cad/plan';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import type { PlanScene } from '../../../../plans/planTypes';
import { drawDistance } from '../../../../plans/tools/dimensionLines';
import { dragVector } from '../../../../plans/tools/dragVector';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { checkOpeningRotate, slideOpeningsForMultiply } from '../../edits/openingRules';
import { alongWall, offsetsOf, slideVector, vectorOfLength } from '../../edits/openingSlides';
import { roundCoord } from '../../geometry/points';
import { drawMovedBy, holdSelection, MIN_DISTANCE } from './heldSelection';
import { type MultiplySettings, modifySettings } from './modifySettings';
import { createTurn } from './turn';

/** Copies the selection as set in the Multiply dialog: along a line, or around a centre. */
export const multiplyTool: ArchicadToolSpec = {
  tool: 'multiply',
  ribbonId: 'edit.multiply',
  label: 'Multiply',
  create: (context, spec) =>
    modifySettings.multiply.mode === 'rotate'
      ? createRotation(context, spec, modifySettings.multiply)
      : createMultiply(context, spec, modifySettings.multiply),
};

/** Returns the share of the total movement for each copy. */
const fractionsOf = ({ count, distribute }: MultiplySettings): readonly number[] =>
  Array.from({ length: count }, (_, at) => (at + 1) / (distribute ? count : 1));

function createRotation(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  settings: MultiplySettings,
): ArchicadTool {
  const { count, distribute } = settings;
  return createTurn(context, spec, {
    hints: {
      centre: 'Multiply: click the centre of rotation',
      reference: 'Click a reference point',
      angle: 'Click the end of the turn · Shift = 15° steps · type an angle in degrees · Esc steps back',
    },
    refuse: (moves) => checkOpeningRotate(moves, true),
    spec: (rotation) => ({ op: 'ac.multiply', count, rotation, distribute }),
    angles: (angle) => fractionsOf(settings).map((share) => angle * share),
  });
}

function createMultiply(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  settings: MultiplySettings,
): ArchicadTool {
  const { edits } = context;
  const { count, distribute } = settings;
  const held = holdSelection(context);
  const { openingMoves } = held;
  let from: PlanPoint | null = null;
  let to: PlanPoint | null = null;
  let shift = false;

  /** Returns the wall that guides the movement if only doors and windows are selected. */
  const soleWall = () => {
    const { slides, free } = openingMoves();
    return free.length === 0 ? slides[0] : undefined;
  };

  function follow({ point, shift: isHeld }: ToolPointer): void {
    [to, shift] = [point, isHeld];
  }

  function movement(): PlanPoint {
    if (!from || !to) return { x: 0, y: 0 };
    const moves = openingMoves();
    const toPointer = dragVector(from, to, shift && moves.free.length > 0);
    const typed = context.typedValue();
    return typed === null ? toPointer : vectorOfLength(moves, toPointer, typed);
  }

  function refusal({ x, y }: PlanPoint): string | null {
    if (Math.hypot(x, y) < MIN_DISTANCE) return null;
    return slideOpeningsForMultiply(openingMoves(), [x, y, 0], count, distribute)?.refusal ?? null;
  }

  function commit(): void {
    const { x, y } = movement();
    if (refusal({ x, y })) return;
    context.exit();
    if (Math.hypot(x, y) < MIN_DISTANCE) return;
    const by: OpVector = [roundCoord(x), roundCoord(y), 0];
    void edits.runEdit({ op: 'ac.multiply', count, by, distribute }, held.ids);
  }

  function drawCopies(surface: DrawingSurface, scene: PlanScene | null, { x, y }: PlanPoint): void {
    const moves = openingMoves();
    const slid = moves.slides.map((slide) => ({
      slide,
      offset: slideVector(slide, alongWall(slide, [x, y])),
    }));
    const all = offsetsOf(moves, [x, y], slid);
    for (const share of fractionsOf(settings)) drawMovedBy(surface, scene, all, share);
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start: () => openingMoves().refusal ?? undefined,
    down(pointer) {
      follow(pointer);
      if (from) commit();
      else from = pointer.point;
    },
    move: follow,
    escape() {
      if (!from) return 'exit';
      from = null;
      return 'consumed';
    },
    anchor: () => from,
    commitTyped() {
      const { x, y } = movement();
      if (Math.hypot(x, y) < MIN_DISTANCE) return false;
      commit();
      return true;
    },
    overlay(surface, scene) {
      if (!from || !to) return;
      const total = movement();
      drawCopies(surface, scene, total);
      const wall = soleWall();
      const along = wall && alongWall(wall, [total.x, total.y]);
      const { x, y } = wall ? { x: wall.dir.x * (along ?? 0), y: wall.dir.y * (along ?? 0) } : total;
      const end = { x: from.x + x, y: from.y + y };
      drawDistance(surface, from, end, context.typed());
    },
    ui() {
      if (!from) {
        const next = distribute ? 'the end of the spread' : 'the first copy';
        return { phase: 'start', hint: `Multiply ×${count}: click a start point, then ${next}` };
      }
      const copies = count === 1 ? '1 copy' : `${count} copies`;
      const next = distribute ? 'end of the spread' : 'position of the first copy';
      return {
        phase: 'end',
        hint: `Click the ${next} (${copies}) · Shift = orthogonal · type a distance · Esc steps back`,
        warning: refusal(movement()),
      };
    },
    onStoreChange: held.onStoreChange,
  };
}
