import { expect, test } from 'vitest';
import type { PlanElement, PlanRing } from '../../../shared/cad/plan';
import { boundsIsEmpty } from '../../../shared/geometry/bounds';
import { mergePlanPatch } from '../mergePlanPatch';
import type { SceneFilter } from '../planTypes';
import { archicadHouse } from '../testing/archicadHouse';
import { box, rectangle } from '../testing/house';
import { planElement, planOf, sceneOf } from '../testing/planOf';
import { revitHouse } from '../testing/revitHouse';
import { buildPlanScene, buildViewScene, planSceneSteps } from './buildPlanScene';
import { planClassOf } from './classify';
import { planStyleMaps } from './planStyleMaps';
import { sceneWithout } from './sceneWithout';

const GROUND = { index: 0, name: 'Ground floor', level: 0, height: 3 };
const wall = (guid: string, ring: PlanRing, details: Partial<PlanElement> = {}) =>
  planElement('Wall', guid, { cut: [ring], box: box([0, 0, 4, 1], 0, 2.7), ...details });

const named = (document: typeof archicadHouse, id: string) => {
  const element = document.elements.find((one) => one.id === id);
  if (!element) throw new Error(`The house has no ${id}`);
  return element.guid;
};

test.each([archicadHouse, revitHouse])(
  'a whole house is drawn, with finite coordinates for every element',
  (house) => {
    const scene = sceneOf(house, 0, { showHiddenInView: true });
    const drawnElements = new Set(scene.drawables.map(({ element }) => element));
    const missing = house.elements.filter(({ guid, story }) => story === 0 && !drawnElements.has(guid));
    // The draft is on a hidden layer, and the skylight belongs to a roof that isn't cut.
    expect(missing.map(({ id }) => id)).toEqual(house === archicadHouse ? ['Porch skylight', 'Draft'] : []);
    expect(JSON.stringify(scene)).not.toMatch(/null,"y"|"y":null/);
    expect(scene.bounds.maxX).toBeGreaterThan(13);
  },
);

test.each([
  ['Wall', 0, 1.11, 'below'],
  ['Wall', 0, 1.12, 'cut'],
  ['Wall', 1.11, 2, 'cut'],
  ['Wall', 1.12, 2, 'overhead'],
  ['Wall', 2.995, 5, null],
  ['Slab', -0.3, -0.02, null],
  ['Slab', -0.3, -0.005, 'below'],
  ['Lamp', 2.2, 2.6, 'below'],
  ['Stair', 0, 1, 'cut'],
])('a %s from %f to %f m is %s', (type, zMin, zMax, planClass) => {
  const element = planElement(type, 'a', { box: box([0, 0, 1, 1], zMin, zMax) });
  expect(planClassOf(element, GROUND)).toBe(planClass);
});

test('an element can define on which stories it is shown', () => {
  const visibility = {
    auto: false,
    showOnHome: false,
    showAllAbove: false,
    showAllBelow: true,
    showRelAbove: 1,
    showRelBelow: 0,
  };
  const beam = planElement('Beam', 'a', { story: 2, visibility, box: box([0, 0, 1, 1], 0, 30) });
  const shown = [0, 1, 2, 3, 4].filter((index) => planClassOf(beam, { ...GROUND, index }));
  expect(shown).toEqual([0, 1, 3]);
  expect(planClassOf({ ...beam, planRep: 'overhead' }, { ...GROUND, index: 2 })).toBe('overhead');
  expect(planClassOf({ ...beam, planRep: 'overhead' }, GROUND)).toBeNull();
});

test('adjacent walls of the same material share an outline, and those of different materials keep the line between them', () => {
  const outlineOf = (materials: readonly string[]) => {
    const walls = materials.map((material, at) => wall(`${at}`, rectangle(at, 0, at + 1, 1), { material }));
    return sceneOf(planOf(walls)).drawables.flatMap((drawable) =>
      drawable.kind === 'edges' ? drawable.edges : [],
    );
  };
  expect([outlineOf(['brick', 'brick']).length, outlineOf(['brick', 'wood']).length]).toEqual([6, 7]);
});

test('walls that are left out take their part of the shared outlines with them', () => {
  const scene = sceneOf(
    planOf([
      wall('a', rectangle(0, 0, 1, 1)),
      wall('b', rectangle(1, 0, 2, 1)),
      // Differs in its material, so there is a line between b and c.
      wall('c', rectangle(2, 0, 3, 1), { material: 'wood' }),
    ]),
  );
  const rightmost = (...omitted: readonly string[]) =>
    Math.max(
      ...sceneWithout(scene, new Set(omitted)).drawables.flatMap((drawable) =>
        drawable.kind === 'edges' ? drawable.edges.map(({ b }) => b.x) : [],
      ),
    );
  expect([rightmost(), rightmost('c'), rightmost('b', 'c')]).toEqual([3, 2, 1]);
});

test('higher draw levels cover lower ones, and zone stamps cover everything', () => {
  const zone = {
    name: 'Room',
    number: '',
    category: null,
    outline: rectangle(0, 0, 4, 4),
    holes: [],
    stamp: { x: 1, y: 1 },
    stampAngle: 0,
  };
  const line = { begin: { x: 0, y: 0 }, end: { x: 1, y: 1 }, pen: 1 };
  const elements = [
    planElement('Line', 'note', { line }),
    planElement('Line', 'ground line', { line, drawIndex: 2 }),
    planElement('Zone', 'zone', { zone }),
    wall('wall', rectangle(0, 0, 4, 0.2), { drawIndex: 8 }),
    planElement('Window', 'window', {
      drawIndex: 3,
      opening: {
        kind: 'window',
        owner: 'wall',
        width: 1,
        height: 1,
        sillHeight: 1,
        centerOffset: 2,
        reflected: false,
        oSide: false,
        refSide: false,
      },
      box: box([1, 0, 2, 0.2], 1, 2),
    }),
  ];
  const order = (changes: Parameters<typeof planOf>[1]) => [
    ...new Set(sceneOf(planOf(elements, changes)).drawables.map(({ element, kind }) => element || kind)),
  ];
  const { drawables } = sceneOf(planOf(elements));
  expect(order({})).toEqual(['ground line', 'zone', 'wall', 'edges', 'window', 'note']);
  expect(drawables.at(-1)).toMatchObject({ element: 'zone', kind: 'text' });
  // Revit plans have no draw levels and are ordered by type only.
  expect(order({ app: 'revit' })).toEqual(['zone', 'wall', 'edges', 'window', 'note', 'ground line']);
});

test('a wall hidden by a filter keeps its door, but a hidden layer or view hides the door as well', () => {
  const door = named(archicadHouse, 'Bedroom door');
  const owner = named(archicadHouse, 'Bedroom partition');
  const isDrawn = (filter: SceneFilter, changed: Partial<PlanElement> = {}) => {
    const elements = archicadHouse.elements.map((one) => (one.guid === owner ? { ...one, ...changed } : one));
    return sceneOf(planOf(elements), 0, filter).drawables.some(({ element }) => element === door);
  };
  expect(isDrawn({ isolated: new Set([door]) })).toBe(true);
  expect(isDrawn({ hidden: new Set([owner]) })).toBe(true);
  expect(isDrawn({ hidden: new Set([door]) })).toBe(false);
  expect(isDrawn({}, { layer: 4 })).toBe(false);
  expect(isDrawn({}, { hiddenInView: true })).toBe(false);
  expect(isDrawn({ showHiddenInView: true }, { hiddenInView: true })).toBe(true);
});

test('a door is shown only on its own story, even if its wall extends through several', () => {
  const elements = archicadHouse.elements.map((one) =>
    one.box && one.type === 'Wall' ? { ...one, box: { ...one.box, zMax: 5.6 } } : one,
  );
  for (const house of [planOf(elements), revitHouse]) {
    const above = sceneOf(house, 1);
    const openings = new Set(house.elements.filter(({ opening }) => opening).map(({ guid }) => guid));
    expect(above.drawables.some(({ element }) => element === named(house, 'East wall'))).toBe(true);
    expect(above.drawables.filter(({ element }) => openings.has(element))).toEqual([]);
  }
});

test('sizes on paper use the requested scale, otherwise that of the story, otherwise 1:100', () => {
  const text = {
    k: 'text',
    at: { x: 0, y: 0 },
    text: 'a',
    mm: 2,
    angle: 0,
    anchor: 'Center',
    pen: 1,
  } as const;
  const note = planElement('Text', 'a', { primitives: [text] });
  const sizeAt = (viewScale: number, scale?: number) => {
    const document = planOf([note], { stories: [{ ...GROUND, viewScale }] });
    const [first] = sceneOf(document, 0, {}, scale).drawables;
    return first?.kind === 'text' ? first.lines[0]?.size : null;
  };
  expect([sizeAt(50, 20), sizeAt(50, 0), sizeAt(0)]).toEqual([0.04, 0.1, 0.2]);
});

test('a document without stories or elements still results in a scene', () => {
  const scene = sceneOf(planOf([], { stories: [] }), 3);
  expect(scene).toMatchObject({ story: { index: 0, name: 'Story', level: 0, height: 3 }, count: 0 });
  expect(boundsIsEmpty(scene.bounds)).toBe(true);
});

test('after a patch, only changed elements are drawn again, and the scene is the same as a new one', () => {
  const before = sceneOf(archicadHouse);
  const window = archicadHouse.elements.find(({ id }) => id === 'Garden window');
  const owner = archicadHouse.elements.find(({ id }) => id === 'North wall');
  if (!window?.opening || !owner) throw new Error('The house has lost its window');
  const patched = mergePlanPatch(
    archicadHouse,
    [
      { ...window, opening: { ...window.opening, width: 1.2 } },
      { ...owner, pens: { contour: 4 } },
    ],
    [named(archicadHouse, 'Sofa')],
  );
  const after = sceneOf(patched);
  expect(after).toEqual(sceneOf(structuredClone(patched)));
  const known = new Set(before.drawables);
  const fresh = new Set(after.drawables.filter((one) => !known.has(one)).map(({ element }) => element));
  // The bathroom window uses the pen of the same wall.
  expect(fresh).toEqual(new Set([owner.guid, window.guid, named(archicadHouse, 'Bathroom window'), '']));
});

test('other views are drawn as the CAD program has sent them', () => {
  const line = { k: 'line', a: { x: 0, y: 0 }, b: { x: 5, y: 0 }, pen: 1 } as const;
  const view = {
    databaseId: 'db',
    kind: 'Section',
    name: 'Section A',
    scale: 50,
    elements: [
      planElement('Wall', 'a', { layer: 4, primitives: [line] }),
      planElement('Wall', 'b'),
      planElement('Wall', 'c', { primitives: [line] }),
    ],
    bounds: { xMin: -10, yMin: 0, xMax: 2, yMax: 1 },
    windowOpened: false,
    readAt: '',
  };
  const scene = buildViewScene(view, planStyleMaps(archicadHouse), { hidden: new Set(['c']) });
  expect(scene).toMatchObject({
    story: { index: -1, name: 'Section A', viewScale: 50 },
    count: 1,
    bounds: { minX: -10.5, maxX: 5.5, minY: -0.575, maxY: 1.5 },
  });
});

test.each([
  ['Worksheet', 20],
  // A sheet is shown whole.
  ['Layout', 5002],
])('the main part of a %s with a distant line ends at %i m', (kind, end) => {
  const lineAt = (x: number) =>
    planElement('Line', `${x}`, {
      primitives: [{ k: 'line', a: { x, y: 0 }, b: { x: x + 1, y: 0 }, pen: 1 }],
    });
  const view = {
    databaseId: 'db',
    kind,
    name: 'View',
    scale: 100,
    elements: [...Array(19).keys(), 5000].map(lineAt),
    bounds: { xMin: 0, yMin: 0, xMax: 5001, yMax: 0 },
    windowOpened: false,
    readAt: '',
  };
  const { mainBounds } = buildViewScene(view, planStyleMaps(archicadHouse));
  expect(mainBounds.maxX).toBeCloseTo(end, 0);
});

test('a scene built in steps is reused until one of its inputs changes', () => {
  const steps = planSceneSteps(archicadHouse, 0);
  let step = steps.next();
  while (!step.done) step = steps.next();
  const maps = planStyleMaps(archicadHouse);
  const scale = archicadHouse.stories.find(({ index }) => index === 0)?.viewScale ?? 100;
  expect(buildPlanScene(archicadHouse, 0, maps, {}, scale)).toBe(step.value);
  const others = [
    buildPlanScene(archicadHouse, 1, maps),
    buildPlanScene(archicadHouse, 0, { ...maps }),
    buildPlanScene(archicadHouse, 0, maps, {}, 2 * scale),
    buildPlanScene(archicadHouse, 0, maps, { hidden: new Set() }),
  ];
  expect(others).not.toContain(step.value);
  expect(others[1]).toEqual(step.value);
});
