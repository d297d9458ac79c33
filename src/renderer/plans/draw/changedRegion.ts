import { EMPTY_BOUNDS, joinBounds } from '../../../shared/geometry/bounds';
import type { PlanDrawable, PlanScene, PlanView, ScreenBox } from '../planTypes';
import { reachOf } from './Painter';
import { piecesOf } from './pieces';
import { planToScreen } from './screen';
import { measureTextBlock } from './textBlocks';

/** Maximum number of drawables in a row that may differ. */
const MAX_IN_A_ROW = 200;

/**
 * Returns the part of the canvas, in CSS pixels, in which two scenes may look different. A patched plan keeps
 * the drawables of its unchanged elements. Returns null if the scenes have too little in common.
 */
export function changedRegion(before: PlanScene, now: PlanScene, view: PlanView): ScreenBox | null {
  const changed = differencesOf(before.drawables, now.drawables);
  if (!changed) return null;
  // Shared outlines are replaced with every scene. They only differ along the edges of changed elements, so
  // their position doesn't matter, but the width of their lines does.
  const ofElements = changed.filter(({ element }) => element !== '');
  const { minX, minY, maxX, maxY } = piecesOf(ofElements).reduce(
    (all, { bounds }) => joinBounds(all, bounds),
    EMPTY_BOUNDS,
  );
  const margin = changed.reduce((most, drawable) => Math.max(most, marginOf(drawable, view)), 0);
  const [x0, y0] = planToScreen(view, { x: minX, y: maxY });
  const [x1, y1] = planToScreen(view, { x: maxX, y: minY });
  return { x0: x0 - margin, y0: y0 - margin, x1: x1 + margin, y1: y1 + margin };
}

/**
 * Returns what only one of the lists contains. Something that has moved within the list counts as well,
 * because it may now be drawn above something else.
 */
function differencesOf<Item>(one: readonly Item[], other: readonly Item[]): readonly Item[] | null {
  const differences: Item[] = [];
  let at = 0;
  let atOther = 0;
  while (at < one.length || atOther < other.length) {
    if (one[at] === other[atOther]) {
      at++;
      atOther++;
      continue;
    }
    const skipped = skippedUntilEqual(one, at, other, atOther);
    if (!skipped) return null;
    const [count, countOther] = skipped;
    differences.push(...one.slice(at, at + count), ...other.slice(atOther, atOther + countOther));
    at += count;
    atOther += countOther;
  }
  return differences;
}

/** Returns how many items to skip in each list until the next ones, or the ends of the lists, are equal. */
function skippedUntilEqual(
  one: readonly unknown[],
  at: number,
  other: readonly unknown[],
  atOther: number,
): readonly [count: number, countOther: number] | null {
  for (let total = 1; total <= 2 * MAX_IN_A_ROW; total++) {
    for (let count = Math.max(0, total - MAX_IN_A_ROW); count <= Math.min(total, MAX_IN_A_ROW); count++) {
      if (one[at + count] === other[atOther + total - count]) return [count, total - count];
    }
  }
  return null;
}

const marginOf = (drawable: PlanDrawable, view: PlanView): number =>
  drawable.kind === 'text' ? (measureTextBlock(drawable, view)?.reach ?? 0) : reachOf(drawable, view);
