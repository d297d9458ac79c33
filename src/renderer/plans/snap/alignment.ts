import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { Segment } from '../planTypes';
import { buildingAngle } from './buildingAngle';
import { cellBlock, POINT_KINDS, type SnapIndex, snapCellIndex, snapPointsInCell } from './SnapIndex';

/** Maximum distance in metres between the pointer and a point with which it is aligned. */
const ALIGNMENT_REACH = 30;
/**
 * Distance in metres by which corners of a wall's faces count as farther away. The end of the wall's axis is
 * beside them, and is usually meant.
 */
const CORNER_HANDICAP = 1;

interface AlignmentContext {
  readonly index: SnapIndex | null;
  /** Snap distance in metres. */
  readonly reach: number;
  readonly anchor: PlanPoint | null;
  /** Points that are not in the index. */
  readonly extra: readonly PlanPoint[];
  /** Whether the pointer is aligned with the anchor only. */
  readonly onlyAnchor: boolean;
  /** Returns the point at a round angle from the anchor, if the pointer is near one. */
  readonly atRoundAngle: () => PlanPoint | null;
}

interface Alignment {
  readonly point: PlanPoint;
  readonly label: string;
  /** Lines from the points with which the pointer is aligned. */
  readonly guides: readonly Segment[];
}

export const ALONG_BUILDING = 'Along the building';

/**
 * Aligns the pointer with the nearest points, or returns null: vertically and horizontally, or along and across
 * a building that is turned against the axes.
 */
export function alignPointer(pointer: PlanPoint, context: AlignmentContext): Alignment | null {
  const { index, reach } = context;
  const angle = index ? buildingAngle(index) : 0;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  /** Convert between the plan and coordinates whose axes are parallel to the building. */
  const toBuilding = ({ x, y }: PlanPoint) => ({ x: x * cos + y * sin, y: y * cos - x * sin });
  const toPlan = ({ x, y }: PlanPoint) => ({ x: x * cos - y * sin, y: y * cos + x * sin });

  const raw = toBuilding(pointer);
  const anchor = context.anchor && toBuilding(context.anchor);
  const { x, y } = raw;
  let above: PlanPoint | null = null;
  let beside: PlanPoint | null = null;
  let toAbove = ALIGNMENT_REACH;
  let toBeside = ALIGNMENT_REACH;
  for (const { isCorner, ...distant } of distantPoints(pointer, angle, context)) {
    const point = toBuilding(distant);
    const toPoint = pointDistance(point, raw);
    if (toPoint < reach) continue;
    const distance = isCorner ? toPoint + CORNER_HANDICAP : toPoint;
    if (distance < toAbove && Math.abs(point.x - x) <= reach) [above, toAbove] = [point, distance];
    if (distance < toBeside && Math.abs(point.y - y) <= reach) [beside, toBeside] = [point, distance];
  }
  const axis = axisThroughAnchor(raw, anchor, reach, () => {
    const round = above || beside ? context.atRoundAngle() : null;
    return round && toBuilding(round);
  });
  if (axis === 'vertical') above = anchor;
  if (axis === 'horizontal') beside = anchor;
  if (!above && !beside) return null;
  const point = { x: above?.x ?? x, y: beside?.y ?? y };
  const single = above ? 'Vertical alignment' : 'Horizontal alignment';
  const shown = toPlan(point);
  return {
    point: shown,
    label: above && beside ? 'Intersection of alignments' : angle === 0 ? single : ALONG_BUILDING,
    guides: [above, beside].flatMap((a) => (a ? [{ a: toPlan(a), b: shown }] : [])),
  };
}

/**
 * Returns the axis through the anchor along which the user is drawing. Other points must not pull the line
 * off this axis, or walls would be slightly crooked. So if another point is aligned, the axis also applies
 * within the tolerance of angle snaps.
 */
function axisThroughAnchor(
  raw: PlanPoint,
  anchor: PlanPoint | null,
  reach: number,
  atRoundAngleBesideOthers: () => PlanPoint | null,
): 'vertical' | 'horizontal' | null {
  if (!anchor || pointDistance(anchor, raw) < reach) return null;
  const dx = Math.abs(anchor.x - raw.x);
  const dy = Math.abs(anchor.y - raw.y);
  if (Math.min(dx, dy) <= reach) return dx < dy ? 'vertical' : 'horizontal';
  const round = atRoundAngleBesideOthers();
  if (!round) return null;
  if (Math.abs(round.x - anchor.x) < 1e-6) return 'vertical';
  return Math.abs(round.y - anchor.y) < 1e-6 ? 'horizontal' : null;
}

/** Returns the points in the cells above, below and beside the pointer, as seen from the building. */
function* distantPoints(
  raw: PlanPoint,
  angle: number,
  { index, reach, extra, onlyAnchor }: AlignmentContext,
): Iterable<PlanPoint & { readonly isCorner?: boolean }> {
  if (onlyAnchor) return;
  yield* extra;
  if (!index || reach >= ALIGNMENT_REACH) return;
  for (const [x, y] of cellsAlong(raw, angle, index.cell, reach)) {
    const cell = snapCellIndex(index, x, y);
    if (cell < 0) continue;
    for (const at of snapPointsInCell(index, cell)) {
      const kind = POINT_KINDS[index.pk[at] ?? 0];
      const isCorner = kind === 'corner';
      if (isCorner || kind === 'wallEnd' || kind === 'endpoint' || kind === 'connector') {
        yield { x: index.px[at] ?? 0, y: index.py[at] ?? 0, isCorner };
      }
    }
  }
}

/** Returns the columns and rows of the cells near the two lines through a point, which cross at right angles. */
function cellsAlong(
  { x, y }: PlanPoint,
  angle: number,
  size: number,
  reach: number,
): readonly (readonly [number, number])[] {
  const aside = Math.max(1, Math.ceil(reach / size));
  const far = Math.ceil(ALIGNMENT_REACH / size);
  const cx = Math.floor(x / size);
  const cy = Math.floor(y / size);
  if (angle === 0) {
    const column = cellBlock(cx - aside, cx + aside, cy - far, cy + far);
    return [...column, ...cellBlock(cx - far, cx + far, cy - aside, cy + aside)];
  }
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const halfDiagonal = size * Math.SQRT1_2;
  return cellBlock(cx - far, cx + far, cy - far, cy + far).filter(([column, row]) => {
    const dx = (column + 0.5) * size - x;
    const dy = (row + 0.5) * size - y;
    return Math.min(Math.abs(dx * cos + dy * sin), Math.abs(dy * cos - dx * sin)) <= reach + halfDiagonal;
  });
}
