import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { segmentBand } from '../../../shared/geometry/arcs';
import { orientedRectangle, pointDistance } from '../../../shared/geometry/rings';

/** A straight wall under the pointer, and where on it the pointer is. */
export interface WallHit {
  readonly el: PlanElement;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** From 0 at `a` to 1 at `b`. */
  readonly t: number;
  /** In metres from `a`. */
  readonly along: number;
  readonly length: number;
  readonly width: number;
  /** 1 to the left of a → b. */
  readonly side: 1 | -1;
  /** Outside the faces; 0 between them. */
  readonly distance: number;
  /** From the axis. */
  readonly offset: number;
}

/** A stretch of a wall, in metres from its start. */
export type WallRange = readonly [from: number, to: number];

export interface OpeningPlacement {
  readonly hit: WallHit;
  /** Where the opening's centre comes to lie, in metres from the wall's start. */
  readonly along: number;
  readonly width: number;
  readonly side: 1 | -1;
  readonly problem: null | 'too-wide' | 'overlap';
  /** It was drawn to the middle of the wall. */
  readonly mid: boolean;
}

/** The wall whose faces are nearest; between equals, the one whose axis is. */
export function wallUnderPoint(
  elements: readonly PlanElement[],
  point: PlanPoint,
  tolerance: number,
): WallHit | null {
  let best: WallHit | null = null;
  for (const el of elements) {
    const hit = hitOf(el, point);
    if (!hit || hit.distance > tolerance) continue;
    const isNearer =
      !best || hit.distance < best.distance || (hit.distance === best.distance && hit.offset < best.offset);
    if (isNearer) best = hit;
  }
  return best;
}

function hitOf(el: PlanElement, point: PlanPoint): WallHit | null {
  const { wall } = el;
  if (!wall || wall.arc) return null;
  const { a, b, width, left = width / 2, right = width / 2 } = wall;
  const length = pointDistance(a, b);
  if (length < 1e-6) return null;
  const ux = (b.x - a.x) / length;
  const uy = (b.y - a.y) / length;
  const dx = point.x - a.x;
  const dy = point.y - a.y;
  const along = dx * ux + dy * uy;
  if (along < 0 || along > length) return null;
  const aside = dy * ux - dx * uy;
  return {
    el,
    a,
    b,
    t: along / length,
    along,
    length,
    width,
    side: aside >= 0 ? 1 : -1,
    distance: Math.max(0, aside > 0 ? aside - left : -aside - right),
    offset: Math.abs(aside),
  };
}

/** What the openings of a wall take of it. */
export function openingRangesOnWall(
  elements: readonly PlanElement[],
  { el, a, b, length }: WallHit,
): WallRange[] {
  return elements.flatMap(({ opening, box }) => {
    if (!opening || !box || opening.owner !== el.guid) return [];
    const x = (box.xMin + box.xMax) / 2 - a.x;
    const y = (box.yMin + box.yMax) / 2 - a.y;
    const along = (x * (b.x - a.x) + y * (b.y - a.y)) / length;
    const half = (opening.width || Math.max(box.xMax - box.xMin, box.yMax - box.yMin)) / 2;
    return [[along - half, along + half] as const];
  });
}

/** Where an opening of this width would go. The tolerance draws it to the wall's middle, in CSS pixels. */
export function checkOpeningPlacement(
  hit: WallHit,
  width: number,
  scale: number,
  taken: readonly WallRange[],
  tolerancePx = 10,
): OpeningPlacement {
  const middle = hit.length / 2;
  const mid = Math.abs(hit.along - middle) * scale < tolerancePx;
  const wanted = mid ? middle : hit.along;
  const placed = { hit, width, side: hit.side, mid };
  if (hit.length < width) return { ...placed, along: wanted, problem: 'too-wide' };
  const along = Math.min(hit.length - width / 2, Math.max(width / 2, wanted));
  // Openings that only touch are no fault.
  const from = along - width / 2 + 0.001;
  const to = along + width / 2 - 0.001;
  const overlaps = taken.some(([start, end]) => start < to && end > from);
  return { ...placed, along, problem: overlaps ? 'overlap' : null };
}

/** The ring of a straight wall centred on its axis; it ends at its first point. */
export function wallPolygon(a: PlanPoint, b: PlanPoint, thickness: number): PlanRing {
  return closed(segmentBand(a, b, thickness));
}

/** Its ring ends at its first point. */
export function rotatedRectangle(centre: PlanPoint, width: number, depth: number, angle: number): PlanRing {
  return closed(orientedRectangle(centre, width, depth, angle));
}

const closed = (ring: PlanRing): PlanRing => [...ring, ...ring.slice(0, 1)];
