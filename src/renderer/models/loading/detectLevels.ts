import type { Storey } from '../preparedModel';

const FEWEST_MESHES = 4;
const STEP_M = 0.5;
const LEAST_HEIGHT_M = 1.5;

/** Guesses the storeys of a model that names none: heights at which the bottoms of many meshes lie. */
export function detectLevels(bottoms: readonly number[]): readonly Storey[] {
  if (bottoms.length < FEWEST_MESHES) return [];
  const counts = new Map<number, number>();
  for (const bottom of bottoms) {
    const height = Math.round(bottom / STEP_M) * STEP_M;
    counts.set(height, (counts.get(height) ?? 0) + 1);
  }
  const fewest = Math.max(3, bottoms.length * 0.05);
  const heights = [...counts].flatMap(([height, count]) => (count >= fewest ? [height] : []));
  const kept: number[] = [];
  for (const height of heights.sort((a, b) => a - b)) {
    const below = kept.at(-1);
    if (below === undefined || height - below > LEAST_HEIGHT_M) kept.push(height);
  }
  return kept.map((elevation, at) => ({ name: `Level ${at + 1}`, elevation }));
}
