import { expect, test } from 'vitest';
import type { PlanElement, PlanPoint } from '../../shared/cad/plan';
import { pointInRing } from '../../shared/geometry/rings';
import { mergePlanPatch } from './mergePlanPatch';
import { elementsInBox, hitTestPlan } from './picking';
import type { PlanScene } from './planTypes';
import { archicadHouse } from './testing/archicadHouse';
import { at } from './testing/house';
import { manyHouses } from './testing/manyHouses';
import { planElement, planOf, sceneOf } from './testing/planOf';

const guidOf = (id: string) => archicadHouse.elements.find((one) => one.id === id)?.guid ?? id;
const rect = (minX: number, minY: number, maxX: number, maxY: number) => ({ minX, minY, maxX, maxY });

test('the smallest element under the pointer is found: a door instead of its wall', () => {
  const scene = sceneOf(archicadHouse);
  expect(hitTestPlan(scene, at(7, 3.9))).toBe(guidOf('Living room door'));
  expect(hitTestPlan(scene, at(7, 2))).toBe(guidOf('Living room partition'));
  expect(hitTestPlan(scene, at(5.7, 5.5))).toBe(guidOf('Sofa'));
  expect(hitTestPlan(scene, at(50, 50))).toBeNull();
});

test('a door can be selected anywhere in its opening, even if Archicad has drawn only its leaf', () => {
  const leaf = [at(13, 4), at(14, 4), at(14, 4.05), at(13, 4.05)];
  const elements = archicadHouse.elements.map((element) => {
    if (element.id !== 'Front door') return element;
    const primitives = element.primitives?.flatMap((one) =>
      one.k === 'poly' ? [{ ...one, rings: [leaf] }] : [],
    );
    return { ...element, ...(primitives && { primitives }) };
  });
  expect(hitTestPlan(sceneOf(planOf(elements)), at(11.85, 4.3))).toBe(guidOf('Front door'));
});

const style = { pen: 1, lineType: 'solid' };
const arc = { ...style, origin: at(0, 0), radius: 2, ratio: 1, angle: 0, begAngle: 0, endAngle: 1.5 };
test.each<[string, Partial<PlanElement>, PlanPoint]>([
  ['Line', { line: { ...style, begin: at(0, 0), end: at(4, 4) } }, at(2, 2)],
  ['Arc', { arc: { ...arc, reflected: false } }, at(Math.SQRT2, Math.SQRT2)],
  ['PolyLine', { polyline: { ...style, points: [at(0, 0), at(3, 0), at(3, 3)] } }, at(3, 2)],
  ['Text', { text: { position: at(1, 1), angle: 0, height: 2, text: 'Kitchen', pen: 1 } }, at(1.3, 0.9)],
  ['Label', { label: { position: at(1, 1), text: 'Oak' } }, at(1.1, 0.95)],
])(
  'a %s without a drawing from Archicad can be selected, and counts for the bounds of the scene',
  (type, details, on) => {
    const scene = sceneOf(planOf([planElement(type, 'a', details)]));
    expect(hitTestPlan(scene, on)).toBe('a');
    expect(hitTestPlan(scene, at(1, 3))).toBeNull();
    expect(scene.bounds.maxX).toBeGreaterThan(on.x);
  },
);

/** A reference implementation without the spatial index. */
function slowHitTest({ hits }: PlanScene, point: { x: number; y: number }): string | null {
  let best: PlanScene['hits'][number] | null = null;
  for (const hit of hits.toReversed()) {
    if (best && hit.area >= best.area) continue;
    if (hit.rings.some((ring) => ring.length >= 3 && pointInRing(point, ring))) best = hit;
  }
  return best?.element ?? null;
}

test('the index of a large plan finds the same elements as a search without it', () => {
  const scene = sceneOf(manyHouses(archicadHouse, 5_000));
  const points = Array.from({ length: 400 }, (_, n) => at((n * 7.31) % 190, (n * 3.17) % 150));
  const begin = performance.now();
  const found = points.map((point) => hitTestPlan(scene, point));
  console.log(
    `a hit among ${scene.hits.length}: ${((performance.now() - begin) / points.length).toFixed(4)} ms`,
  );
  expect(found).toEqual(points.map((point) => slowHitTest(scene, point)));
  expect(new Set(found).size).toBeGreaterThan(50);
});

test('a box selects the elements inside it, or all that it touches', () => {
  const scene = sceneOf(archicadHouse);
  const inKitchen = rect(0.5, 0.5, 6, 3);
  const ids = (mode: 'inside' | 'touching') => {
    const found = new Set(elementsInBox(scene, inKitchen, mode));
    return archicadHouse.elements.filter(({ guid }) => found.has(guid)).map(({ id }) => id);
  };
  expect(ids('inside')).toEqual(['Dining table', 'Ceiling lamp']);
  // The floor above is drawn as an outline but can be touched anywhere within it.
  const around = ['Ground floor', 'Dining table', 'Ceiling lamp', 'Zone 01', 'Floor level', 'Attic floor'];
  expect(ids('touching')).toEqual(around);
  const inHole = rect(-1.9, 0.1, -1.1, 0.9);
  expect(elementsInBox(scene, inHole, 'touching')).not.toContain(guidOf('Lawn'));
});

test('an element is inside a box only with all its parts, and a bent line is touched at its bend', () => {
  const primitives = [
    { k: 'pline', pts: [at(0, 0), at(4, 0), at(4, 4)], pen: 1 },
    { k: 'text', at: at(10, 0), text: 'a', mm: 2, angle: 0, anchor: 'Center', pen: 1 },
  ] as const;
  const scene = sceneOf(planOf([planElement('Dimension', 'a', { primitives })]));
  expect(elementsInBox(scene, rect(-1, -1, 5, 5), 'inside')).toEqual([]);
  expect(elementsInBox(scene, rect(-1, -1, 11, 5), 'inside')).toEqual(['a']);
  expect(elementsInBox(scene, rect(3.99, -0.01, 4.01, 0.01), 'touching')).toEqual(['a']);
});

test('a patch keeps the order and the styles, and removals take precedence over changes', () => {
  const plan = planOf(['a', 'b', 'c', 'd'].map((guid) => planElement('Wall', guid)));
  const changed = ['d', 'new', 'b', 'gone', 'a'].map((guid) => planElement('Slab', guid));
  const merged = mergePlanPatch(plan, changed, ['a', 'gone']);
  expect(merged.elements.map(({ guid, type }) => `${guid} ${type}`)).toEqual([
    'b Slab',
    'c Wall',
    'd Slab',
    'new Slab',
  ]);
  expect(merged.elements[1]).toBe(plan.elements[2]);
  expect(merged.pens).toBe(plan.pens);
});

test('a patch of a Revit plan changes only the copy on its story, unless it contains all copies', () => {
  const copies = [1, 2].map((story) => planElement('Wall', 'a', { story }));
  const plan = planOf(copies, { app: 'revit' });
  const merge = (isOnAllStories?: boolean) =>
    mergePlanPatch(plan, [planElement('Wall', 'a', { story: 1, id: 'new' })], [], isOnAllStories).elements;
  expect(merge().map(({ story, id }) => `${story} ${id}`)).toEqual(['1 new', '2 a']);
  expect(merge(true).map(({ story, id }) => `${story} ${id}`)).toEqual(['1 new']);
  expect(mergePlanPatch(plan, [], ['a']).elements).toEqual([]);
});
