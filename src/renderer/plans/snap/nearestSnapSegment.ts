import type { PlanPoint } from '../../../shared/cad/plan';
import { pointSegmentDistance } from '../../../shared/geometry/rings';
import { type SnapIndex, snapSegmentAt, snapSegmentsInCell } from './SnapIndex';
import type { SnapSegment } from './snapTypes';

/** Whether a segment is a line of its own rather than a piece of a curve. */
export const isStraight = ({ curve }: SnapSegment): boolean => curve === undefined;

/** Returns the segment nearest to a point within `tolerance` metres, or null. */
export function nearestSnapSegment(
  index: SnapIndex,
  point: PlanPoint,
  tolerance: number,
  filter: (segment: SnapSegment) => boolean = () => true,
): SnapSegment | null {
  const cellOf = (at: number) => Math.floor(at / index.cell);
  const near = new Set<number>();
  for (let cx = cellOf(point.x - tolerance); cx <= cellOf(point.x + tolerance); cx++) {
    for (let cy = cellOf(point.y - tolerance); cy <= cellOf(point.y + tolerance); cy++) {
      for (const at of snapSegmentsInCell(index, cx, cy)) near.add(at);
    }
  }
  let nearest: SnapSegment | null = null;
  let least = tolerance;
  for (const at of near) {
    const segment = snapSegmentAt(index, at);
    const { ax, ay, bx, by } = segment;
    const distance = pointSegmentDistance(point, { x: ax, y: ay }, { x: bx, y: by });
    if (distance > least || (nearest && distance === least) || !filter(segment)) continue;
    [nearest, least] = [segment, distance];
  }
  return nearest;
}
