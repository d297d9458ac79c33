import type { PlanPoint } from '../../shared/cad/plan';
import { BoxTree } from '../../shared/geometry/BoxTree';
import { type Bounds2, boundsContain } from '../../shared/geometry/bounds';
import { polygonTouchesRect } from '../../shared/geometry/overlap';
import { pointInRing } from '../../shared/geometry/rings';
import type { PlanHit, PlanScene } from './planTypes';

const trees = new WeakMap<readonly PlanHit[], BoxTree>();

/** Returns the spatial index of the scene's hits, which is built once per scene. */
export function hitTreeOf({ hits }: PlanScene): BoxTree {
  const cached = trees.get(hits);
  if (cached) return cached;
  const tree = new BoxTree(hits.map(({ bounds }) => bounds));
  trees.set(hits, tree);
  return tree;
}

/** Whether an element can be selected at a point. A text that is too small to be drawn can't. */
const covers = ({ rings, minScale = 0 }: PlanHit, point: PlanPoint, scale: number): boolean =>
  scale >= minScale && rings.some((ring) => ring.length >= 3 && pointInRing(point, ring));

/** Returns all elements under a point, the smallest first. `scale` is in CSS pixels per metre. */
export function elementsUnder(scene: PlanScene, point: PlanPoint, scale: number): readonly string[] {
  const { x, y } = point;
  const found = hitTreeOf(scene)
    .search({ minX: x, minY: y, maxX: x, maxY: y })
    .sort((a, b) => b - a)
    .flatMap((at) => scene.hits[at] ?? [])
    .filter((hit) => covers(hit, point, scale))
    .sort((a, b) => a.area - b.area);
  return [...new Set(found.map(({ element }) => element))];
}

/**
 * Returns the smallest element under a point, or null. Runs on every pointer move, so it doesn't collect all
 * elements. `scale` is in CSS pixels per metre; without it, all texts can be selected.
 */
export function hitTestPlan(
  scene: PlanScene,
  point: PlanPoint,
  scale = Number.POSITIVE_INFINITY,
): string | null {
  const { x, y } = point;
  let best: PlanHit | null = null;
  const found = hitTreeOf(scene).search({ minX: x, minY: y, maxX: x, maxY: y });
  for (const at of found.sort((a, b) => b - a)) {
    const hit = scene.hits[at];
    if (!hit || (best && hit.area >= best.area)) continue;
    if (covers(hit, point, scale)) best = hit;
  }
  return best?.element ?? null;
}

/** Returns the elements that lie completely in a box, or all that it touches. */
export function elementsInBox(scene: PlanScene, box: Bounds2, mode: 'inside' | 'touching'): string[] {
  const found = new Set<string>();
  if (mode === 'touching') {
    for (const at of hitTreeOf(scene)
      .search(box)
      .sort((a, b) => a - b)) {
      const hit = scene.hits[at];
      if (hit && !found.has(hit.element) && touches(hit, box)) found.add(hit.element);
    }
    return [...found];
  }
  const outside = new Set<string>();
  for (const { element, bounds } of scene.hits) {
    const { minX, minY, maxX, maxY } = bounds;
    const isInside = boundsContain(box, { x: minX, y: minY }) && boundsContain(box, { x: maxX, y: maxY });
    (isInside ? found : outside).add(element);
  }
  return [...found].filter((element) => !outside.has(element));
}

function touches({ rings, bands }: PlanHit, box: Bounds2): boolean {
  // Bands overlap at the bends of a line, where the even-odd rule would see holes. So each one is tested
  // separately.
  return bands ? rings.some((ring) => polygonTouchesRect([ring], box)) : polygonTouchesRect(rings, box);
}
