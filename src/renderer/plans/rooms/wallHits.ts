import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { segmentBand } from '../../../shared/geometry/arcs';
import { orientedRectangle, pointDistance } from '../../../shared/geometry/rings';

/** A straight wall under the pointer, with the position of the pointer along it. */
export interface WallHit {
  readonly el: PlanElement;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** Position from 0 at `a` to 1 at `b`. */
  readonly t: number;
  /** Distance from `a` in metres. */
  readonly along: number;
  readonly length: number;
  readonly width: number;
  /** 1 if the pointer is to the left of a → b, otherwise -1. */
  readonly side: 1 | -1;
  /** Distance from the nearer face in metres, or 0 inside the wall. */
  readonly distance: number;
  /** Distance from the axis in metres. */
  readonly offset: number;
}

/** A section of a wall, in metres from its start. */
export type WallRange = readonly [from: number, to: number];

export interface OpeningPlacement {
  readonly hit: WallHit;
  /** Distance of the opening's centre from the start of the wall, in metres. */
  readonly along: number;
  readonly width: number;
  readonly side: 1 | -1;
  readonly problem: null | 'too-wide' | 'overlap';
  /** Whether the opening snapped to the middle of the wall. */
  readonly mid: boolean;
}

/** Returns the wall with the nearest face. If several are equally near, the nearest axis decides. */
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

/** Returns the sections of a wall that its openings occupy. */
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

/**
 * Returns the position of a new opening on the wall. It snaps to the middle of the wall within `tolerancePx`
 * CSS pixels.
 */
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
  // Openings may touch each other, so 1 mm on each side is ignored.
  const from = along - width / 2 + 0.001;
  const to = along + width / 2 - 0.001;
  const overlaps = taken.some(([start, end]) => start < to && end > from);
  return { ...placed, along, problem: overlaps ? 'overlap' : null };
}

/** Returns the outline of a straight wall centred on its axis. The last point repeats the first. */
export function wallPolygon(a: PlanPoint, b: PlanPoint, thickness: number): PlanRing {
  return closed(segmentBand(a, b, thickness));
}

/** Returns the corners of a rotated rectangle. The last point repeats the first. */
export function rotatedRectangle(centre: PlanPoint, width: number, depth: number, angle: number): PlanRing {
  return closed(orientedRectangle(centre, width, depth, angle));
}

const closed = (ring: PlanRing): PlanRing => [...ring, ...ring.slice(0, 1)];
