import type { PlanPoint } from '../../../../shared/cad/plan';
import { segmentNormal } from '../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../shared/geometry/rings';
import { formatMillimetres } from '../../../kit/text/typedNumber';
import type { DrawingSurface } from '../../../plans/draw/screen';
import { drawAngleArc, drawDimensionLine } from '../../../plans/tools/dimensionLines';
import type { RevitTool } from '../editorTypes';

export type PlanLine = readonly [from: PlanPoint, to: PlanPoint];

/** Minimum distance in metres between two points that define a direction. */
const SAME_POINT = 1e-6;

/** A line that the user draws from a fixed point to the pointer. */
export class LineDraft {
  anchor: PlanPoint | null = null;
  cursor: PlanPoint | null = null;
  /** Direction of the previous line, as a unit vector. */
  lastDirection: PlanPoint | null = null;

  /** Null while the pointer is at the start point. */
  get line(): PlanLine | null {
    const { anchor, cursor } = this;
    return anchor && cursor && pointDistance(anchor, cursor) > SAME_POINT ? [anchor, cursor] : null;
  }

  /**
   * Returns the end point for a typed length, towards the pointer. If the pointer is at the start point, the
   * line continues in the direction of the previous one.
   */
  endAfter(metres: number): PlanPoint | null {
    const way = this.line ? lineVector(this.line) : this.lastDirection;
    if (!this.anchor || !way) return null;
    return { x: this.anchor.x + way.x * metres, y: this.anchor.y + way.y * metres };
  }

  readonly typedTowards = (pointer: PlanPoint): PlanPoint | null => {
    this.cursor = pointer;
    return this.endAfter(1);
  };

  /**
   * Completes a line. The next line starts at its end if `goesOn` is true, otherwise wherever the user
   * clicks.
   */
  finish(line: PlanLine, goesOn: boolean): void {
    this.lastDirection = lineVector(line);
    this.anchor = goesOn ? line[1] : null;
  }

  /**
   * Returns the handlers for tools that draw one line after the other. `commit` is called with each completed
   * line.
   */
  handlers(
    commit: (...line: PlanLine) => void,
  ): Pick<RevitTool, 'move' | 'escape' | 'anchor' | 'commitTyped' | 'typedTowards'> {
    return {
      move: ({ point }) => {
        this.cursor = point;
      },
      escape: () => {
        if (!this.anchor) return 'exit';
        this.anchor = null;
        return 'consumed';
      },
      anchor: () => this.anchor,
      typedTowards: this.typedTowards,
      commitTyped: (metres) => {
        const end = this.endAfter(metres);
        if (!this.anchor || !end) return false;
        commit(this.anchor, end);
        return true;
      },
    };
  }

  drawMeasures(surface: DrawingSurface, typed: string | null): void {
    if (!this.line) return;
    const [from, to] = this.line;
    const length = formatMillimetres(pointDistance(from, to));
    drawDimensionLine(surface, from, to, length, typed);
    drawAngleArc(surface, from, to);
  }
}

export function lineVector([from, to]: PlanLine): PlanPoint {
  const length = pointDistance(from, to);
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
}

/** Returns the line moved to its left by a distance in metres. */
export function parallelLine([from, to]: PlanLine, metres: number): PlanLine {
  const { x, y } = segmentNormal(from, to);
  const moved = (point: PlanPoint) => ({ x: point.x + x * metres, y: point.y + y * metres });
  return metres === 0 ? [from, to] : [moved(from), moved(to)];
}
