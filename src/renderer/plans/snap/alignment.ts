import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { Segment } from '../planTypes';
import { cellBlock, POINT_KINDS, type SnapIndex, snapCellIndex, snapPointsInCell } from './SnapIndex';

/** Maximum distance in metres between the pointer and a point with which it is aligned. */
const ALIGNMENT_REACH = 30;

interface AlignmentContext {
  readonly index: SnapIndex | null;
  /** Snap distance in metres. */
  readonly reach: number;
  readonly anchor: PlanPoint | null;
  /** Points that are not in the index. */
  readonly extra: readonly PlanPoint[];
  /** Returns the point at a round angle from the anchor, if the pointer is near one. */
  readonly atRoundAngle: () => PlanPoint | null;
}

interface Alignment {
  readonly point: PlanPoint;
  readonly label: string;
  /** Lines from the points with which the pointer is aligned. */
  readonly guides: readonly Segment[];
}

/** Aligns the pointer vertically and horizontally with the nearest points, or returns null. */
export function alignPointer(raw: PlanPoint, context: AlignmentContext): Alignment | null {
  const { reach, anchor } = context;
  const { x, y } = raw;
  let above: PlanPoint | null = null;
  let beside: PlanPoint | null = null;
  let toAbove = ALIGNMENT_REACH;
  let toBeside = ALIGNMENT_REACH;
  for (const point of distantPoints(raw, context)) {
    const distance = pointDistance(point, raw);
    if (distance < reach) continue;
    if (distance < toAbove && Math.abs(point.x - x) <= reach) [above, toAbove] = [point, distance];
    if (distance < toBeside && Math.abs(point.y - y) <= reach) [beside, toBeside] = [point, distance];
  }
  const axis = axisThroughAnchor(raw, context, above !== null || beside !== null);
  if (axis === 'vertical') above = anchor;
  if (axis === 'horizontal') beside = anchor;
  if (!above && !beside) return null;
  const point = { x: above?.x ?? x, y: beside?.y ?? y };
  const both = above && beside ? 'Intersection of alignments' : null;
  return {
    point,
    label: both ?? (above ? 'Vertical alignment' : 'Horizontal alignment'),
    guides: [above, beside].flatMap((a) => (a ? [{ a, b: point }] : [])),
  };
}

/**
 * Returns the axis through the anchor along which the user is drawing. Other points must not pull the line
 * off this axis, or walls would be slightly crooked. So if another point is aligned, the axis also applies
 * within the tolerance of angle snaps.
 */
function axisThroughAnchor(
  raw: PlanPoint,
  { anchor, reach, atRoundAngle }: AlignmentContext,
  isBesideOthers: boolean,
): 'vertical' | 'horizontal' | null {
  if (!anchor || pointDistance(anchor, raw) < reach) return null;
  const dx = Math.abs(anchor.x - raw.x);
  const dy = Math.abs(anchor.y - raw.y);
  if (Math.min(dx, dy) <= reach) return dx < dy ? 'vertical' : 'horizontal';
  const round = isBesideOthers ? atRoundAngle() : null;
  if (!round) return null;
  if (Math.abs(round.x - anchor.x) < 1e-6) return 'vertical';
  return Math.abs(round.y - anchor.y) < 1e-6 ? 'horizontal' : null;
}

/** Returns the points in the cells above, below and beside the pointer. */
function* distantPoints(raw: PlanPoint, { index, reach, extra }: AlignmentContext): Iterable<PlanPoint> {
  yield* extra;
  if (!index || reach >= ALIGNMENT_REACH) return;
  const cx = Math.floor(raw.x / index.cell);
  const cy = Math.floor(raw.y / index.cell);
  const aside = Math.max(1, Math.ceil(reach / index.cell));
  const far = Math.ceil(ALIGNMENT_REACH / index.cell);
  const column = cellBlock(cx - aside, cx + aside, cy - far, cy + far);
  const row = cellBlock(cx - far, cx + far, cy - aside, cy + aside);
  for (const [x, y] of [...column, ...row]) {
    const cell = snapCellIndex(index, x, y);
    if (cell < 0) continue;
    for (const at of snapPointsInCell(index, cell)) {
      const kind = POINT_KINDS[index.pk[at] ?? 0];
      if (kind === 'endpoint' || kind === 'connector') yield { x: index.px[at] ?? 0, y: index.py[at] ?? 0 };
    }
  }
}
