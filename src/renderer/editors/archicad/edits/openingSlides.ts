import type { OpPoint } from '../../../../shared/cad/archicad/operations';
import type {
  OpeningBlock,
  PlanDocument,
  PlanElement,
  PlanPoint,
  WallBlock,
} from '../../../../shared/cad/plan';
import {
  checkOpeningPlacement,
  type OpeningPlacement,
  openingRangesOnWall,
  type WallHit,
  type WallRange,
} from '../../../plans/rooms/wallHits';
import { scaled } from '../../../plans/tools/openingShapes';
import { dropOwnedIds, withOwned } from '../geometry/openings';
import { roundCoord, unitVector } from '../geometry/points';

/** Tolerated overlap in metres between two openings in a wall. */
const OPENING_GAP = 0.002;

export const OPENING_PROBLEMS = {
  'too-wide': 'The opening is wider than the wall is long',
  overlap: 'Another door or window is in the way',
} as const;

const WALL_ELSEWHERE = "This opening's wall is not on this plan.";
const WALL_CURVED = 'A door or window in a curved wall cannot be moved from here: move it in Archicad.';

/** Movement of each element, keyed by id. */
export type OpeningOffsets = ReadonlyMap<string, OpPoint>;

/** A door or window that moves without its wall and therefore slides along it. */
export interface OpeningSlide {
  readonly el: PlanElement;
  readonly opening: OpeningBlock;
  readonly wall: PlanElement;
  /** Current position of the opening on its wall. */
  readonly hit: WallHit;
  /** Unit vector along the wall. */
  readonly dir: PlanPoint;
  readonly length: number;
  readonly from: number;
  /** Parts of the wall that are taken by openings that stay. */
  readonly intervals: readonly WallRange[];
  /** Parts of the wall that are taken by the moving openings. */
  readonly own: readonly WallRange[];
}

export interface OpeningMoves {
  readonly slides: readonly OpeningSlide[];
  /** Elements that can move anywhere. */
  readonly free: readonly string[];
  /** Maps each moving element to the one whose movement it follows, which may be itself. */
  readonly leaders: ReadonlyMap<string, string>;
  /** Reason why the openings can't be moved, or null. */
  readonly refusal: string | null;
}

export function classifyOpeningMoves(plan: PlanDocument, ids: readonly string[]): OpeningMoves {
  const movedIds = new Set(dropOwnedIds(plan, ids));
  const elements = new Map(plan.elements.map((element) => [element.guid, element]));
  const openings = plan.elements.filter(({ opening }) => opening);
  const slides: OpeningSlide[] = [];
  const free: string[] = [];
  const refusals: string[] = [];
  for (const id of movedIds) {
    const el = elements.get(id);
    const opening = el?.opening;
    if (!opening || opening.kind === 'skylight') {
      free.push(id);
      continue;
    }
    const wall = opening.owner ? elements.get(opening.owner) : undefined;
    if (!wall?.wall) refusals.push(WALL_ELSEWHERE);
    else if (wall.wall.arc || wall.wall.arcAngle) refusals.push(WALL_CURVED);
    else slides.push(slideOf(el, opening, wall, wall.wall, openings, new Set(ids)));
  }
  const leading = [...slides.map(({ el }) => el.guid), ...free];
  const leaders = withOwned(plan.elements, new Map(leading.map((id) => [id, id])));
  return { slides, free, leaders, refusal: refusals[0] ?? null };
}

/** Returns the hit that a pointer would have at a distance from the start of the wall. */
export function wallHitAt(el: PlanElement, { a, b, width }: WallBlock, along: number): WallHit {
  const length = Math.hypot(b.x - a.x, b.y - a.y) || 1;
  return { el, a, b, length, width, along, t: along / length, side: 1, distance: 0, offset: 0 };
}

function slideOf(
  el: PlanElement,
  opening: OpeningBlock,
  wall: PlanElement,
  axis: WallBlock,
  openings: readonly PlanElement[],
  edited: ReadonlySet<string>,
): OpeningSlide {
  const hit = wallHitAt(wall, axis, opening.centerOffset);
  const { a, b, length, along } = hit;
  const rangesOf = (isEdited: boolean) =>
    openingRangesOnWall(
      openings.filter(({ guid }) => edited.has(guid) === isEdited),
      hit,
    );
  return {
    el,
    opening,
    wall,
    hit,
    length,
    from: along,
    dir: { x: (b.x - a.x) / length, y: (b.y - a.y) / length },
    intervals: rangesOf(false),
    own: rangesOf(true),
  };
}

/**
 * Returns where an opening ends up after sliding by `delta` metres. A copy must also keep clear of its
 * original.
 */
export function fitOpeningAt(
  { hit, opening, length, from, intervals, own }: OpeningSlide,
  delta: number,
  { scale = 1, tolerancePx = 0, copy = false } = {},
): OpeningPlacement {
  const along = from + delta;
  const occupied = copy ? [...intervals, ...own] : intervals;
  const target = { ...hit, along, t: along / length };
  return checkOpeningPlacement(target, opening.width, scale, occupied, tolerancePx);
}

/** A moved opening with its new position. */
export interface FittedOpening {
  readonly slide: OpeningSlide;
  readonly fit: OpeningPlacement;
  /** Distance along the wall, in metres. */
  readonly shift: number;
  readonly offset: OpPoint;
}

/**
 * Returns the new positions of the openings when everything moves by `movement`, and the reason if that is
 * impossible.
 */
export function slideOpenings(
  { slides }: OpeningMoves,
  movement: readonly number[],
  options: Parameters<typeof fitOpeningAt>[2],
): { readonly fitted: readonly FittedOpening[]; readonly problem: string | null } {
  const fitted = slides.map((slide) => {
    const fit = fitOpeningAt(slide, alongWall(slide, movement), options);
    const shift = roundCoord(fit.along - slide.from);
    return { slide, fit, shift, offset: slideVector(slide, shift) };
  });
  const problem =
    fitted.find(({ fit }) => fit.problem)?.fit.problem ?? (openingsOverlap(fitted) ? 'overlap' : null);
  return { fitted, problem: problem && OPENING_PROBLEMS[problem] };
}

/**
 * Returns the movement of each element: `movement`, except for sliding openings and the elements attached to
 * them.
 */
export function offsetsOf(
  { leaders }: OpeningMoves,
  movement: OpPoint,
  slid: readonly Pick<FittedOpening, 'slide' | 'offset'>[],
): OpeningOffsets {
  const slidingOffsets = new Map(slid.map((opening) => [opening.slide.el.guid, opening.offset]));
  return new Map([...leaders].map(([id, leader]) => [id, slidingOffsets.get(leader) ?? movement]));
}

/** Whether two openings that move together would overlap. */
function openingsOverlap(fitted: readonly Pick<FittedOpening, 'slide' | 'fit'>[]): boolean {
  return fitted.some(({ slide, fit }, at) =>
    fitted.slice(at + 1).some((other) => {
      const room = (fit.width + other.fit.width) / 2 - OPENING_GAP;
      return slide.wall === other.slide.wall && Math.abs(fit.along - other.fit.along) < room;
    }),
  );
}

/** Returns the part of a movement that runs along the opening's wall. */
export const alongWall = ({ dir }: OpeningSlide, [dx, dy]: readonly number[]): number =>
  dir.x * (dx ?? 0) + dir.y * (dy ?? 0);

/**
 * Changes the length of a movement and keeps its direction. Doors and windows that move alone follow their
 * wall, wherever the pointer is.
 */
export function vectorOfLength(
  { slides, free }: OpeningMoves,
  movement: PlanPoint,
  length: number,
): PlanPoint {
  const wall = free.length === 0 ? slides[0] : undefined;
  if (wall) return scaled(wall.dir, alongWall(wall, [movement.x, movement.y]) < 0 ? -length : length);
  return scaled(unitVector(movement) ?? movement, length);
}

/** Returns the movement for a distance along the wall, rounded for Archicad. */
export const slideVector = ({ dir }: OpeningSlide, distance: number): OpPoint => [
  roundCoord(dir.x * distance),
  roundCoord(dir.y * distance),
];
