import { roundTo } from '../../../shared/geometry/roundTo';
import type { ElementDescriptor, Storey } from '../preparedModel';

/** A level as described in the file. */
export interface NamedLevel {
  readonly name: string;
  readonly globalId?: string | undefined;
  /** Height in metres in the scene. */
  readonly elevation?: number | undefined;
}

/** Heights of the undersides of a model's parts in metres. */
export interface Bottoms {
  readonly ofMeshes: readonly number[];
  readonly ofElements: ReadonlyMap<string, number>;
}

/** Distance in metres within which the undersides of elements count as the same height. */
const FLOOR_GRID_M = 0.05;

const EXACT_M = 0.001;

const MIN_MESHES = 4;
/** Distance in metres within which elements count as standing on a storey. */
const STEP_M = 0.5;
const MIN_STOREY_HEIGHT_M = 2.2;

export const levelKey = (name: string): string => name.trim().toLowerCase();

/**
 * Returns the levels of a model from the lowest to the highest. A level's height comes from the file or else
 * from the elements that name the level. If no levels are named, they are guessed from the meshes.
 */
export function levelsOf(
  named: readonly NamedLevel[],
  elements: readonly ElementDescriptor[],
  { ofMeshes, ofElements }: Bottoms,
): readonly Storey[] {
  const bottomsByLevel = new Map<string, number[]>();
  for (const { id, storey } of elements) {
    const bottom = ofElements.get(id);
    if (storey === undefined || bottom === undefined) continue;
    const onLevel = bottomsByLevel.get(levelKey(storey));
    if (onLevel) onLevel.push(bottom);
    else bottomsByLevel.set(levelKey(storey), [bottom]);
  }
  const levels = named.flatMap(({ name, globalId, elevation: stated }): Storey[] => {
    const level = { name, ...(globalId !== undefined && { globalId }) };
    if (stated !== undefined) return [{ ...level, elevation: stated }];
    const elevation = floorUnder(bottomsByLevel.get(levelKey(name)) ?? []);
    return elevation === undefined ? [] : [{ ...level, elevation, isGuessed: true }];
  });
  return levels.length > 0 ? levels.sort((a, b) => a.elevation - b.elevation) : detectLevels(ofMeshes);
}

/** Returns the storey that a plan shows first: the one nearest to zero, since the lowest may be a foundation. */
export function groundStorey(storeys: readonly Storey[]): Storey | undefined {
  const distance = ({ elevation }: Storey) => Math.abs(elevation);
  return [...storeys].sort((a, b) => distance(a) - distance(b))[0];
}

/**
 * Returns the storeys of a file that have elements. A storey lies where its file says, unless the file gives
 * all storeys one height at which none of its elements stand.
 */
export function storeyLevels(
  storeys: readonly NamedLevel[],
  bottoms: ReadonlyMap<number, readonly number[]>,
): readonly NamedLevel[] {
  const hasHeights = new Set(storeys.flatMap(({ elevation }) => elevation ?? [])).size > 1;
  return storeys.flatMap((storey, at) => {
    const standing = bottoms.get(at);
    if (!standing) return [];
    const { elevation } = storey;
    const isRight =
      elevation !== undefined &&
      (hasHeights || standing.some((bottom) => Math.abs(bottom - elevation) < STEP_M));
    return [isRight ? storey : { ...storey, elevation: floorUnder(standing) }];
  });
}

/**
 * Returns the height of the floor on which elements stand: the lowest height that many of them share. Slabs
 * reach below the floor and windows are above it, so neither the minimum nor the average would be right.
 */
function floorUnder(bottoms: readonly number[]): number | undefined {
  const counts = countBy(bottoms, FLOOR_GRID_M);
  const most = Math.max(...counts.values());
  const crowded = [...counts].flatMap(([height, count]) => (count > most / 2 ? [height] : []));
  return crowded.length > 0 ? Math.min(...crowded) : undefined;
}

/**
 * Guesses the levels of a model without named ones, from heights that the undersides of many meshes share. The
 * most common heights come first, because sills and landings lie between the floors.
 */
export function detectLevels(bottoms: readonly number[]): readonly Storey[] {
  if (bottoms.length < MIN_MESHES) return [];
  const fewest = Math.max(3, bottoms.length * 0.05);
  const kept: number[] = [];
  for (const [height, count] of mostCommonFirst(countBy(bottoms, FLOOR_GRID_M))) {
    if (count < fewest) break;
    const near = bottoms.filter((bottom) => Math.abs(bottom - height) <= FLOOR_GRID_M / 2);
    const [[common] = [height]] = mostCommonFirst(countBy(near, EXACT_M));
    const exact = roundTo(common, 3);
    if (kept.every((other) => Math.abs(other - exact) >= MIN_STOREY_HEIGHT_M)) kept.push(exact);
  }
  return kept
    .sort((a, b) => a - b)
    .map((elevation, at) => ({ name: `Level ${at + 1}`, elevation, isGuessed: true }));
}

const mostCommonFirst = (counts: ReadonlyMap<number, number>): readonly (readonly [number, number])[] =>
  [...counts].sort(([lower, a], [higher, b]) => b - a || lower - higher);

function countBy(bottoms: readonly number[], step: number): ReadonlyMap<number, number> {
  const counts = new Map<number, number>();
  for (const bottom of bottoms) {
    const height = Math.round(bottom / step) * step;
    counts.set(height, (counts.get(height) ?? 0) + 1);
  }
  return counts;
}
