import type { PlanPoint } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import type { DrawingSurface } from '../../../plans/draw/screen';
import { startSnap } from '../../../plans/snap/snapTypes';
import { drawSideLengths } from '../../../plans/tools/dimensionLines';
import type { RevitTool, RevitToolContext } from '../editorTypes';
import { LineDraft, type PlanLine } from './LineDraft';
import { setPlacementValues } from './placement/values';

const SAME_END = 1e-4;

/** Hints before and after the first corner. */
export const RECTANGLE_HINTS = [
  'Click to enter the rectangle start corner.',
  'Click to enter the opposite corner; type the horizontal side, then the other.',
] as const;

interface Drawn {
  /** What the lines become, and their minimum length in metres. */
  readonly minimum: NonNullable<RevitTool['minimum']>;
  onLine(line: PlanLine): void;
  /** Called with two opposite corners. */
  onRectangle(from: PlanPoint, to: PlanPoint): void;
}

export interface LineChain {
  readonly draft: LineDraft;
  isRectangle(): boolean;
  /** Handlers for tools that draw only these lines. */
  readonly handlers: Pick<
    RevitTool,
    | 'down'
    | 'move'
    | 'up'
    | 'escape'
    | 'anchor'
    | 'minimum'
    | 'commitTyped'
    | 'typedTowards'
    | 'drawsRectangle'
    | 'extraSnaps'
    | 'pressed'
  > & { command(id: string): void };
  drawSides(surface: DrawingSurface, sides: readonly PlanLine[]): void;
}

/**
 * Draws rectangles or a chain of lines, in which each line starts at the end of the previous one until the
 * shape is closed.
 */
export function createLineChain(
  context: RevitToolContext<'wall' | 'detailLine'>,
  { minimum, onLine, onRectangle }: Drawn,
): LineChain {
  const draft = new LineDraft();
  let start: PlanPoint | null = null;
  const values = () => context.placement()?.values ?? {};
  const isRectangle = () => values().drawMode === 'rect';

  function reset(): void {
    draft.anchor = null;
    start = null;
  }

  function commitLine(from: PlanPoint, to: PlanPoint): void {
    if (pointDistance(from, to) < minimum.length) return;
    onLine([from, to]);
    const isClosed = start !== null && pointDistance(start, to) <= SAME_END;
    const goesOn = !isClosed && values().chain !== false;
    draft.finish([from, to], goesOn);
    if (!goesOn) start = null;
  }

  function commitRectangle(from: PlanPoint, to: PlanPoint): void {
    if (Math.min(Math.abs(to.x - from.x), Math.abs(to.y - from.y)) < minimum.length) return;
    onRectangle(from, to);
    reset();
  }

  return {
    draft,
    isRectangle,
    handlers: {
      down({ point }) {
        const { anchor } = draft;
        draft.cursor = point;
        if (!anchor) {
          draft.anchor = point;
          start = point;
        } else if (isRectangle()) commitRectangle(anchor, point);
        else commitLine(anchor, point);
      },
      move({ point }) {
        draft.cursor = point;
      },
      up: () => {},
      escape() {
        if (!draft.anchor) return 'exit';
        reset();
        return 'consumed';
      },
      anchor: () => draft.anchor,
      minimum,
      commitTyped(metres) {
        const end = draft.endAfter(metres);
        if (!draft.anchor || !end) return false;
        commitLine(draft.anchor, end);
        return true;
      },
      typedTowards: draft.typedTowards,
      drawsRectangle: () => isRectangle() && draft.anchor !== null,
      extraSnaps: () => (start ? [startSnap(start, start !== draft.anchor)] : []),
      command(id) {
        if (id === 'place.line' || id === 'place.rectangle') {
          reset();
          setPlacementValues(context, { drawMode: id === 'place.line' ? 'line' : 'rect' });
        } else if (id === 'place.chain') {
          setPlacementValues(context, { chain: values().chain === false });
        }
      },
      pressed(id) {
        if (id === 'place.line') return !isRectangle();
        return id === 'place.rectangle' ? isRectangle() : undefined;
      },
    },
    drawSides: (surface, sides) => drawSideLengths(surface, sides.slice(0, 2), context.typedSides()),
  };
}

export const sidesOf = (corners: readonly PlanPoint[]): readonly PlanLine[] =>
  corners.map((corner, at) => [corner, corners[(at + 1) % corners.length] ?? corner]);

/** Returns the corners in the order in which they are drawn. */
export const rectangleCorners = (from: PlanPoint, to: PlanPoint): readonly PlanPoint[] => [
  from,
  { x: to.x, y: from.y },
  to,
  { x: from.x, y: to.y },
];
