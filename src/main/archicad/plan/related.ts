import type { PlanElement, PlanPoint, WallBlock } from '../../../shared/cad/plan';

const TOUCHING = 0.0002;

interface PlacedWall {
  readonly guid: string;
  readonly story: number;
  readonly wall: WallBlock;
  readonly from: number;
  readonly to: number;
}

/**
 * Returns the walls that meet one of the changed walls at an end. Archicad trims such walls to each other.
 */
export function wallsTouching(
  elements: readonly PlanElement[],
  changed: readonly PlanElement[],
): readonly string[] {
  const others = placedWalls(changed).sort((a, b) => a.from - b.from);
  if (others.length === 0) return [];
  // Maximum distance by which another wall can begin further to the left and still reach the current one.
  const widest = others.reduce((most, { from, to }) => Math.max(most, to - from), 0) + TOUCHING;
  return placedWalls(elements)
    .filter((wall) => {
      for (let index = firstFrom(others, wall.from - widest); index < others.length; index += 1) {
        const other = others[index];
        if (!other || other.from > wall.to + TOUCHING) return false;
        if (other.guid !== wall.guid && other.story === wall.story && touch(wall.wall, other.wall))
          return true;
      }
      return false;
    })
    .map(({ guid }) => guid);
}

function placedWalls(elements: readonly PlanElement[]): PlacedWall[] {
  return elements.flatMap(({ guid, story, wall }) =>
    wall ? [{ guid, story, wall, from: Math.min(wall.a.x, wall.b.x), to: Math.max(wall.a.x, wall.b.x) }] : [],
  );
}

function firstFrom(walls: readonly PlacedWall[], x: number): number {
  let low = 0;
  let high = walls.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((walls[middle]?.from ?? x) < x) low = middle + 1;
    else high = middle;
  }
  return low;
}

const touch = (one: WallBlock, other: WallBlock): boolean =>
  reaches(one.a, other) || reaches(one.b, other) || reaches(other.a, one) || reaches(other.b, one);

function reaches({ x, y }: PlanPoint, { a, b, arc }: WallBlock): boolean {
  const isNear = (px: number, py: number) => Math.hypot(x - px, y - py) <= TOUCHING;
  if (isNear(a.x, a.y) || isNear(b.x, b.y)) return true;
  if (arc) return false;
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const square = dx * dx + dy * dy;
  if (square === 0) return false;
  const along = Math.min(1, Math.max(0, ((x - a.x) * dx + (y - a.y) * dy) / square));
  return isNear(a.x + along * dx, a.y + along * dy);
}

/** Returns the dimensions, labels and level dimensions that belong to one of the elements and follow it. */
export function dependentsOf(
  elements: readonly PlanElement[],
  guids: ReadonlySet<string>,
): readonly string[] {
  const isAmong = (guid: string | undefined) => guid !== undefined && guids.has(guid);
  return elements
    .filter(
      ({ guid, type, parent, dimension, levelDimension }) =>
        !isAmong(guid) &&
        (dimension?.witnesses.some(({ base }) => isAmong(base)) ||
          (type === 'Label' && isAmong(parent)) ||
          isAmong(levelDimension?.owner)),
    )
    .map(({ guid }) => guid);
}

export function openingsOf(elements: readonly PlanElement[], walls: ReadonlySet<string>): readonly string[] {
  return elements.filter(({ opening }) => walls.has(opening?.owner ?? '')).map(({ guid }) => guid);
}
