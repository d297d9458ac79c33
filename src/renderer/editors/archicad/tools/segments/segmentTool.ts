import type { PlanPoint } from '../../../../../shared/cad/plan';
import { arcThroughSweep } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { shortcutKey } from '../../../../../shared/shortcutKey';
import { countedNoun } from '../../../../kit/text/text';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import { startSnap } from '../../../../plans/snap/snapTypes';
import { closesAt, doubleClickDetector } from '../../../../plans/tools/clicks';
import { drawDistance } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec, SettingValues } from '../../editorTypes';
import { unitVector } from '../../geometry/points';
import type { CreatedItem } from '../creating/createdItem';
import { type PayloadContext, placeElements } from '../creating/placeElements';
import { refusesClick, scaleOf } from '../toolSession';
import {
  completedShape,
  continued,
  type DrawnSegment,
  drawTypedSides,
  OPPOSITE_CORNER,
  straight,
  typedTarget,
} from './segments';

type Fields = Readonly<Record<string, unknown>>;

/** Describes elements that are drawn as straight or curved segments. */
export interface SegmentKind<Name extends string, Item> {
  readonly noun: string;
  readonly curves: boolean;
  /** Method that is always used, for tools whose settings offer no choice. */
  readonly method?: string;
  payload(context: PayloadContext<Name>, segment: DrawnSegment): CreatedItem<Item>;
  ghost(segment: DrawnSegment, values: SettingValues<NoInfer<Name>>): PreviewShape;
  /**
   * Returns the position of a point, for tools that adjust it. `from` is the start of a straight segment. A
   * click may also show a warning.
   */
  place?(
    context: ArchicadToolContext<NoInfer<Name>>,
    pointer: ToolPointer,
    from: PlanPoint | null,
    isClick: boolean,
  ): PlanPoint;
  /** Returns a prompt in Archicad's own words that replaces the hint. */
  prompt?(label: string, hasPoints: boolean): string | undefined;
}

/** Minimum length in metres. Shorter segments are unintended. */
const MIN_LENGTH = 0.01;

const HINTS: Readonly<Record<string, (noun: string) => readonly string[]>> = {
  single: (noun) => [`Click the ${noun}’s start`, `Click the ${noun}’s end · type a length`],
  rectangle: () => ['Click the first corner', OPPOSITE_CORNER],
  rotatedRect: () => ['Click the start of the base', 'Click the end of the base', 'Click to give the depth'],
  arcCentre: () => ['Click the centre', 'Click the start of the arc', 'Click the end of the arc'],
  arc3: () => ['Click the start of the arc', 'Click the end of the arc', 'Click a point on the arc'],
};

/**
 * Creates a tool that draws straight and curved segments, either single ones or a chain that is created as a
 * whole.
 */
export function segmentTool<Name extends string, Item extends Fields>(
  kind: SegmentKind<Name, Item>,
): ArchicadToolSpec<Name>['create'] {
  return (context, spec) => drawsSegments(context, spec, kind);
}

function drawsSegments<Name extends string, Item extends Fields>(
  context: ArchicadToolContext<Name>,
  spec: ArchicadToolSpec,
  kind: SegmentKind<Name, Item>,
): ArchicadTool {
  let points: readonly PlanPoint[] = [];
  let chain: readonly DrawnSegment[] = [];
  let cursor: PlanPoint | null = null;
  /** Method of the current shape. If the user chooses another method, it applies to the next shape. */
  let startedMethod = '';
  let isCurving = false;
  /**
   * Last sweep of an arc around a centre. An arc of more than half a turn must not flip to the other side.
   */
  let sweep = 0;
  const isDoubleClick = doubleClickDetector();

  const method = () => {
    if (kind.method !== undefined) return kind.method;
    const chosen = points.length > 0 ? startedMethod : context.settings().method;
    return !kind.curves && chosen.startsWith('arc') ? 'chain' : chosen;
  };
  const isChain = () => !(method() in HINTS);
  const reset = () => {
    [points, chain, sweep] = [[], [], 0];
  };
  const place = (pointer: ToolPointer, isClick: boolean) => {
    const isStraight = isChain() || method() === 'single';
    const from = (isStraight && points.at(-1)) || null;
    return kind.place?.(context, pointer, from, isClick) ?? pointer.point;
  };

  function create(segments: readonly DrawnSegment[]): void {
    reset();
    const drawn = segments.filter(({ a, b }) => pointDistance(a, b) >= MIN_LENGTH);
    void placeElements(context, {
      kind: spec.draws?.kind,
      label: `Draw ${countedNoun(drawn.length, kind.noun)}`,
      items: (payload) => drawn.map((segment) => kind.payload(payload, segment)),
      ghost: ghostsOf(drawn),
    });
  }

  const ghostsOf = (segments: readonly DrawnSegment[]) => {
    const values = context.values();
    return segments.map((segment) => kind.ghost(segment, values));
  };

  function next(from: PlanPoint, to: PlanPoint): DrawnSegment {
    return (isCurving && continued(chain.at(-1), to)) || straight(from, to);
  }

  function extendChain(point: PlanPoint, isTyped: boolean): void {
    const first = points[0];
    const last = points.at(-1);
    if (first && last && chain.length >= 2 && closesAt(first, point, scaleOf(context), isTyped)) {
      create([...chain, straight(last, first)]);
      return;
    }
    if (last) chain = [...chain, next(last, point)];
    points = [...points, point];
  }

  function add(point: PlanPoint, isTyped = false): void {
    startedMethod = method();
    const last = points.at(-1);
    if (startedMethod.startsWith('arc') && refusesClick(context, last, point)) return;
    if (last && pointDistance(last, point) < MIN_LENGTH) return;
    const shape = isChain() ? null : completedShape(method(), points, point, sweep);
    if (isChain()) extendChain(point, isTyped);
    else if (shape) create(shape);
    else [points, sweep] = [[...points, point], 0];
    cursor = point;
  }

  /** Returns a preview of what the next click would draw. */
  function pending(at: PlanPoint): readonly PreviewShape[] {
    const first = points[0];
    const last = points.at(-1);
    if (!first || !last) return [];
    if (isChain()) return ghostsOf([next(last, at)]);
    const shape = completedShape(method(), points, at, sweep);
    if (shape) return ghostsOf(shape);
    if (method() === 'arcCentre') return [{ kind: 'path', points: [first, at], dash: true }];
    return ghostsOf([straight(last, at)]);
  }

  function drawLength(surface: DrawingSurface): void {
    const last = points.at(-1);
    if (!cursor || !last || ['arcCentre', 'arc3'].includes(method())) return;
    drawDistance(surface, last, cursor, context.typed());
  }

  function hint(): string {
    const steps = HINTS[method()]?.(kind.noun);
    if (steps) return steps[Math.min(points.length, steps.length - 1)] ?? '';
    if (points.length === 0) return `Click the ${kind.noun}’s start`;
    const curve = kind.curves ? ` · A: ${isCurving ? 'straight' : 'tangential arc'}` : '';
    return `Click the next point · click the first point to close · Enter or double-click ends${curve}`;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down(pointer) {
      if (isChain() && isDoubleClick(pointer) && chain.length > 0) create(chain);
      else add(place(pointer, true));
    },
    move(pointer) {
      cursor = place(pointer, false);
      const [centre, from] = points;
      if (method() === 'arcCentre' && centre && from) {
        sweep = arcThroughSweep(centre, from, cursor, sweep).sweep;
      }
    },
    escape() {
      if (points.length === 0) return 'exit';
      reset();
      return 'consumed';
    },
    key(event) {
      const { key } = event;
      if (key === 'Enter' && isChain() && chain.length > 0) create(chain);
      else if (key === 'Backspace' && points.length > 0) {
        points = points.slice(0, -1);
        chain = chain.slice(0, Math.max(0, points.length - 1));
      } else if (shortcutKey(event).toLowerCase() === 'a' && isChain() && kind.curves) isCurving = !isCurving;
      else return false;
      return true;
    },
    anchor: () => points.at(-1) ?? null,
    minimum: { noun: kind.noun, length: MIN_LENGTH },
    drawsRectangle: () => method() === 'rectangle' && points.length === 1,
    typedTowards: (pointer) => typedTarget(method(), points, pointer),
    commitTyped(metres) {
      const last = points.at(-1);
      const unit = last && cursor && unitVector({ x: cursor.x - last.x, y: cursor.y - last.y });
      if (!last || !unit) return false;
      add({ x: last.x + unit.x * metres, y: last.y + unit.y * metres }, true);
      return true;
    },
    extraSnaps: () => points.slice(0, 1).map((point) => startSnap(point, chain.length >= 2)),
    overlay(surface) {
      const shapes = [...ghostsOf(chain), ...(cursor ? pending(cursor) : [])];
      drawPreviewShapes(surface, shapes, 'place');
      if (method() === 'rectangle') drawTypedSides(surface, context, points[0], cursor);
      else drawLength(surface);
    },
    ui() {
      const hasPoints = points.length > 0;
      const prompt = ['chain', 'single'].includes(method()) && kind.prompt?.(spec.label, hasPoints);
      const ending = chain.length > 0 ? ' Enter or a double-click ends the chain.' : '';
      return {
        phase: hasPoints ? 'next' : 'start',
        hint: prompt ? prompt + ending : `${hint()} · Esc cancels`,
        chain: chain.length,
      };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) reset();
    },
    finish() {
      if (chain.length > 0) create(chain);
    },
    dispose: reset,
  };
}
