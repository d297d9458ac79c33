import type { PlanPoint } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { segmentIntersection } from '../../../../plans/snap/SnapIndex';
import type { SketchLine } from '../../editorTypes';
import { MIN_SKETCH_LINE } from './sketchLines';

/** Maximum difference in metres on each axis between points that count as equal. */
const SAME_POINT = 1e-4;
/** Sine of the largest angle between lines that count as parallel. */
const PARALLEL = 1e-6;
/** Maximum distance in metres between parallel lines that count as one straight line. */
const ONE_LINE = 1e-3;

export const isSamePoint = (a: PlanPoint, b: PlanPoint): boolean =>
  Math.abs(a.x - b.x) <= SAME_POINT && Math.abs(a.y - b.y) <= SAME_POINT;

export const sketchLineEnds = ({ a, b }: Pick<SketchLine, 'a' | 'b'>) => ({
  ax: a.x,
  ay: a.y,
  bx: b.x,
  by: b.y,
});

/** One end of a line. `line` is the index of the line in its list. */
export interface End {
  readonly line: number;
  readonly end: 'a' | 'b';
}

interface Meeting {
  readonly at: PlanPoint;
  readonly distance: number;
  /** Line ends that move to this point. */
  readonly ends: readonly End[];
}

export const ENDS = ['a', 'b'] as const;

/** Extends or shortens lines until they meet, if their ends are at most `reach` apart. */
export function snapSketchEnds(drawn: readonly SketchLine[], reach: number): readonly SketchLine[] {
  const lines = [...drawn];
  for (const line of lines.keys()) {
    for (const end of ENDS) {
      const meeting = nearestMeeting(lines, { line, end }, reach);
      if (!meeting || meeting.distance <= SAME_POINT) continue;
      if (!meeting.ends.every((lineEnd) => canEndAt(lines[lineEnd.line], lineEnd.end, meeting.at))) continue;
      for (const lineEnd of meeting.ends) {
        const moved = lines[lineEnd.line];
        if (moved) lines[lineEnd.line] = { ...moved, [lineEnd.end]: meeting.at };
      }
    }
  }
  return lines;
}

function nearestMeeting(lines: readonly SketchLine[], from: End, reach: number): Meeting | null {
  let nearest: Meeting | null = null;
  for (const other of lines.keys()) {
    const meeting = other === from.line ? null : meetingWith(lines, from, other, reach);
    if (meeting && meeting.distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) nearest = meeting;
  }
  return nearest;
}

function meetingWith(lines: readonly SketchLine[], from: End, place: number, reach: number): Meeting | null {
  const line = lines[from.line];
  const other = lines[place];
  if (!line || !other) return null;
  const point = line[from.end];
  const end = pointDistance(point, other.a) <= pointDistance(point, other.b) ? 'a' : 'b';
  const gap = pointDistance(point, other[end]);
  if (gap > 2 * reach) return null;

  const n = segmentNormal(line.a, line.b);
  const m = segmentNormal(other.a, other.b);
  if (Math.abs(n.x * m.y - n.y * m.x) < PARALLEL) {
    const aside = (other[end].x - point.x) * n.x + (other[end].y - point.y) * n.y;
    if (Math.abs(aside) > ONE_LINE) return null;
    // Both ends move to the middle of the gap. If the other end is already connected, it can't move, and half
    // of the gap would remain.
    const partner = { line: place, end } as const;
    if (gap > reach || (gap > SAME_POINT && !isFree(lines, partner))) return null;
    const at = { x: (point.x + other[end].x) / 2, y: (point.y + other[end].y) / 2 };
    return { at, distance: gap, ends: [from, partner] };
  }
  const at = segmentIntersection(sketchLineEnds(line), sketchLineEnds(other), { a: true, b: true });
  if (!at) return null;
  const distance = pointDistance(at, point);
  const isNearOther = Math.min(pointDistance(at, other.a), pointDistance(at, other.b)) <= reach;
  return distance <= reach && isNearOther ? { at, distance, ends: [from] } : null;
}

/** Whether the end is not connected to another line. */
export function isFree(lines: readonly SketchLine[], { line: place, end }: End): boolean {
  const point = lines[place]?.[end];
  return (
    point !== undefined &&
    !lines.some((other, at) => at !== place && (isSamePoint(other.a, point) || isSamePoint(other.b, point)))
  );
}

/** Whether the line would keep its direction and a valid length if it ended at this point. */
export function canEndAt(line: SketchLine | undefined, end: 'a' | 'b', at: PlanPoint): boolean {
  if (!line) return false;
  const [start, stop] = end === 'a' ? [line.b, line.a] : [line.a, line.b];
  const forward = (stop.x - start.x) * (at.x - start.x) + (stop.y - start.y) * (at.y - start.y);
  return forward > 0 && pointDistance(start, at) >= MIN_SKETCH_LINE;
}
