import { expect, test } from 'vitest';
import type { OpeningBlock, PlanElement, PlanFill, WallBlock } from '../../../shared/cad/plan';
import { signedArea } from '../../../shared/geometry/rings';
import { archicadHouse } from '../testing/archicadHouse';
import { at, box, rectangle } from '../testing/house';
import { drawn, planElement, planOf, sceneOf } from '../testing/planOf';
import { fillSpecFor, shadeOfId } from './fills';
import { planStyleMaps } from './planStyleMaps';

const near = (x: number, y: number) => ({ x: expect.closeTo(x), y: expect.closeTo(y) });

test.each<[Partial<PlanFill> | null, object]>([
  [null, { kind: 'solid', color: [0.72, 0.72, 0.72], alpha: 1 }],
  [{ kind: 'Empty' }, { kind: 'none' }],
  [{ kind: 'Solid' }, { kind: 'solid', color: [1, 0, 0], alpha: 1 }],
  [{ kind: 'Solid', percent: 0.4 }, { alpha: 0.4 }],
  [{ kind: 'Solid', percent: 1 }, { alpha: 1 }],
  [{ kind: 'Solid', percent: 40 }, { alpha: 0.4 }],
  [{ kind: 'Solid', percent: 400 }, { alpha: 1 }],
  [
    { kind: 'Vector', bitPattern: '0000000000000000' },
    { kind: 'solid', alpha: 0.18 },
  ],
  [
    { kind: 'Symbol', bitPattern: '8040201008040201' },
    { kind: 'pattern', pattern: '8040201008040201' },
  ],
  [{ kind: 'Image' }, { kind: 'solid', alpha: 0.3 }],
])('a fill of %o is painted as %o', (fill, spec) => {
  const whole = fill && { guid: 'a', name: '', kind: 'Solid' as const, bitPattern: '', ...fill };
  expect(fillSpecFor(whole, [1, 0, 0], null)).toMatchObject(spec);
});

test('only a hatch with a name such as "Shade 35" is a shade', () => {
  const names = ['Shade 35', 'Shade 5', 'Shade 0', 'Shade 100', 'shade 35', 'Shade 35 a'];
  expect(names.map(shadeOfId)).toEqual([0.35, 0.05, undefined, undefined, undefined, undefined]);
});

test('dashes keep their length on paper, unless their line type scales with the plan', () => {
  const lineType = {
    guid: 'dash',
    index: 1,
    name: '',
    kind: 'Dashed',
    dash: [3, 1],
    scaleWithPlan: false,
  } as const;
  const { lineDash } = planStyleMaps({
    ...archicadHouse,
    lineTypes: [
      lineType,
      { ...lineType, guid: 'GROWS', scaleWithPlan: true },
      { ...lineType, guid: 'NONE', dash: [0, 0] },
    ],
  });
  expect([lineDash('DASH', 0.1)?.[0], lineDash('grows', 0.1), lineDash('none', 0.1)]).toEqual([
    expect.closeTo(0.3),
    [3, 1],
    undefined,
  ]);
});

test('each ring of a composite wall has the fill of the skin with the same thickness', () => {
  const skins = archicadHouse.composites[0]?.skins ?? [];
  const rings = [rectangle(0, 0, 4, 0.115), rectangle(0, 0.115, 4, 0.225), rectangle(0, 0.225, 4, 0.4)];
  const wall = planElement('Wall', 'a', { cut: rings, composite: archicadHouse.composites[0]?.guid ?? '' });
  const maps = planStyleMaps(archicadHouse);
  expect(drawn(wall, 'polygon').map(({ fill }) => fill.pattern)).toEqual(
    skins.map(({ material }) => maps.materialFill(material)?.fill?.bitPattern),
  );
});

test('a wall is drawn from the available data', () => {
  const wall = { a: at(0, 0), b: at(4, 0), z: 0, width: 0.3, left: 0.1, right: 0.2, flipped: false };
  const areaOf = (details: Partial<PlanElement>) => {
    const [polygon] = drawn(planElement('Wall', 'a', details), 'polygon');
    return polygon ? Math.abs(signedArea(polygon.rings[0] ?? [])) : 0;
  };
  expect(areaOf({ wall })).toBeCloseTo(1.2);
  // Half a ring, whose centre lies halfway between the ends.
  const half = Math.PI * 2 * 0.3;
  expect(areaOf({ wall: { ...wall, left: 0.15, right: 0.15, arc: true, arcAngle: Math.PI } })).toBeCloseTo(
    half,
    1,
  );
  const round = [{ b: 0, e: 1, angle: Math.PI }];
  expect(areaOf({ wallPolygon: { outline: rectangle(0, 0, 2, 2), arcs: round } })).toBeCloseTo(
    4 + Math.PI / 2,
    1,
  );
  expect(areaOf({ box: box([0, 0, 2, 1], 0, 3) })).toBe(2);
  expect(areaOf({})).toBe(0);
});

test('a round column is drawn as a circle, whatever outline was exported', () => {
  const column = { origin: at(1, 1), width: 0.4, depth: 0.4, angle: 0, circle: true, height: 3, z: 0 };
  const [polygon] = drawn(planElement('Column', 'a', { column, cut: [rectangle(0, 0, 1, 1)] }), 'polygon');
  expect(polygon?.rings[0]).toHaveLength(32);
  expect(polygon?.rings[0]?.[0]).toEqual(near(1.2, 1));
});

test('elements above the cut are dashed, except slabs and roofs', () => {
  const overhead = (type: string) =>
    drawn(
      planElement(type, 'a', { cut: [rectangle(0, 0, 1, 1)], box: box([0, 0, 1, 1], 2, 2.5) }),
      'path',
    )[0];
  expect(overhead('Beam')?.dash).toEqual([0.3, 0.15]);
  expect(overhead('Slab')?.dash).toBeUndefined();
});

test('a zone shows its name and area at its stamp or centre, unless a tag names it', () => {
  const zone = {
    name: '',
    number: '7',
    category: null,
    outline: rectangle(0, 0, 4, 2),
    holes: [rectangle(1, 1, 2, 2)],
    stamp: at(0, 0),
    stampAngle: 0.5,
  };
  const element = planElement('Zone', 'room', { zone });
  const [stamp] = drawn(element, 'text');
  expect(stamp).toMatchObject({ position: near(2, 1), angle: 0.5 });
  expect(stamp?.lines.map(({ text }) => text)).toEqual(['Zone', '7', '7.00 m²']);
  expect(drawn(element, 'path')).toEqual([]);
  const tag = planElement('Tag', 'tag', { annotation: { kind: 'tag', point: at(1, 1), tagged: ['room'] } });
  expect(sceneOf(planOf([element, tag])).drawables.filter(({ kind }) => kind === 'text')).toEqual([]);
  expect(sceneOf(planOf([element, { ...tag, story: 1 }])).drawables.some(({ kind }) => kind === 'text')).toBe(
    true,
  );
});

test('an element with a missing library part is drawn as a dot that can be selected', () => {
  const scene = sceneOf(archicadHouse);
  const chair = archicadHouse.elements.find(({ missingPart }) => missingPart)?.guid;
  expect(scene.drawables.filter(({ element }) => element === chair)).toEqual([
    { kind: 'dot', element: chair, at: near(1.4, 5.4), color: [0.35, 0.35, 0.35] },
  ]);
  expect(scene.hits.find(({ element }) => element === chair)?.bounds.maxX).toBeCloseTo(1.7);
});

const DOOR: OpeningBlock = {
  kind: 'door',
  owner: 'wall',
  width: 1,
  height: 2,
  sillHeight: 0,
  centerOffset: 2,
  reflected: false,
  oSide: false,
  refSide: false,
};

function doorInWall(door: Partial<OpeningBlock>, depth = 0.2, details: Partial<PlanElement> = {}) {
  const wall = planElement('Wall', 'wall', {
    wall: { a: at(0, 0), b: at(4, 0), z: 0, width: 0.2, left: 0.2, right: 0, flipped: false },
    cut: [rectangle(0, 0, 4, 0.2)],
  });
  const opening = planElement('Door', 'door', {
    opening: { ...DOOR, ...door },
    box: box([1.5, 0, 2.5, depth], 0, 2),
    ...details,
  });
  return sceneOf(planOf([wall, opening])).drawables.filter(({ element }) => element === 'door');
}

test.each([
  [{ reflected: true }, at(2.5, 0.2), at(2.5, 1.2)],
  [{ reflected: false }, at(1.5, 0.2), at(1.5, 1.2)],
  [{ reflected: true, oSide: true }, at(2.5, 0), at(2.5, -1)],
  [{ reflected: false, oSide: true }, at(1.5, 0), at(1.5, -1)],
])('a door with %o hangs at %o, and swings from %o to the other jamb', (door, hinge, tip) => {
  const drawables = doorInWall(door);
  const arc = drawables.find((one) => one.kind === 'arc');
  const leaf = drawables.find((one) => one.kind === 'path' && one.weight === 0.25);
  expect(leaf).toMatchObject({ points: [near(hinge.x, hinge.y), near(tip.x, tip.y)] });
  if (arc?.kind !== 'arc') throw new Error('no swing');
  expect(arc).toMatchObject({ origin: near(hinge.x, hinge.y), radius: 1 });
  expect(arc.end - arc.start).toBeCloseTo(Math.PI / 2);
  const ends = [arc.start, arc.end].map((angle) => at(hinge.x + Math.cos(angle), hinge.y + Math.sin(angle)));
  expect(ends).toContainEqual(near(4 - hinge.x, hinge.y));
  expect(ends).toContainEqual(near(tip.x, tip.y));
});

test("an opening is aligned with its wall, whatever the wall's direction or curvature", () => {
  const face = (wall: Partial<WallBlock>, [x, y]: readonly [number, number]) => {
    const block = {
      a: at(0, 0),
      b: at(4, 0),
      z: 0,
      width: 0.2,
      left: 0.1,
      right: 0.1,
      flipped: false,
      ...wall,
    };
    const owner = planElement('Wall', 'wall', { wall: block, cut: [rectangle(0, 0, 4, 0.2)] });
    const window = planElement('Window', 'window', {
      opening: { ...DOOR, kind: 'window' },
      box: box([x - 0.5, y - 0.1, x + 0.5, y + 0.1], 1, 2),
    });
    const ring = sceneOf(planOf([owner, window])).hits.find(({ element }) => element === 'window')?.rings[0];
    const [from = at(0, 0), to = from, , last = from] = ring ?? [];
    return [at(to.x - from.x, to.y - from.y), Math.hypot(last.x - from.x, last.y - from.y)];
  };
  const thickness = expect.closeTo(0.2);
  const slope = Math.SQRT1_2;
  expect(face({}, [2, 0])).toEqual([near(1, 0), thickness]);
  expect(face({ a: at(4, 0), b: at(0, 0) }, [2, 0])).toEqual([near(-1, 0), thickness]);
  const round = { arc: true, arcAngle: Math.PI } as const;
  expect(face(round, [2 + 2 * slope, -2 * slope])).toEqual([near(slope, slope), thickness]);
});

test('an opening with a flat box uses the depth of its wall, and one without its library part is a dot on the face', () => {
  const jamb = doorInWall({}, 0).find(({ kind }) => kind === 'path');
  expect(jamb).toMatchObject({ points: [near(1.5, -0.1), near(1.5, 0.1)] });
  const lost = { missingPart: true } as const;
  expect(doorInWall({ refSide: true, revealDepth: 0.05 }, 0.2, lost)).toMatchObject([{ at: near(2, 0.15) }]);
  expect(doorInWall({ revealDepth: 0.05 }, 0.2, lost)).toMatchObject([{ at: near(2, 0.05) }]);
});

test.each([
  ['at the position given by the run', { cutT: 0.5 }, 0, 2],
  ['by the height of the cut', {}, 0.25, 1],
  ['nowhere if the cut is near the end', {}, 0.01, null],
])('the cut mark of a Revit stair is placed %s', (_, run, cutZ, x) => {
  const stair = planElement('Stair', 'a', {
    planRep: 'cut',
    cut: [rectangle(0, 0, 4, 1)],
    box: box([0, 0, 4, 1], 0, 1),
    revitStair: { runs: [{ path: [at(0, 0.5), at(4, 0.5)], up: false, width: 1, ...run }], cutZ },
  });
  const marks = drawn(stair, 'path').filter(({ weight }) => weight === 0.18);
  const middle = marks.flatMap(({ points }) => points).reduce((sum, point) => sum + point.x / 4, 0);
  expect(marks.length === 2 ? middle : null).toEqual(x === null ? null : expect.closeTo(x));
  expect(drawn(stair, 'text')[0]?.lines[0]?.text).toBe('DN');
});

test('the walking line of a Revit stair turns on the landing', () => {
  const runs = [
    { path: [at(0, 0), at(2, 0)], up: true, width: 1 },
    { path: [at(3, 1), at(3, 4)], up: true, width: 1 },
  ];
  const [walk] = drawn(
    planElement('Stair', 'a', { planRep: 'cut', revitStair: { runs, cutZ: null } }),
    'path',
  );
  expect(walk?.points).toEqual([at(0, 0), at(2, 0), at(3, 0), at(3, 1), at(3, 4)]);
});

test('a railing keeps its width at corners', () => {
  const railing = { path: [at(0, 0), at(2, 0), at(2, 2)] };
  const [left, right] = drawn(planElement('Railing', 'a', { railing }), 'path');
  expect([left?.points[1], right?.points[1]]).toEqual([near(1.975, 0.025), near(2.025, -0.025)]);
});

test('a curtain wall has its panes in the middle and a mullion at every grid line', () => {
  const wall = {
    a: at(0, 0),
    b: at(4, 0),
    z: 0,
    width: 0.2,
    left: 0.2,
    right: 0,
    flipped: false,
    curtain: { gridT: [0.5] },
  };
  const element = planElement('Wall', 'a', { wall, cut: [rectangle(0, 0, 4, 0.2)] });
  expect(drawn(element, 'path').map(({ points }) => points[0])).toEqual([
    near(0, 0.14),
    near(0, 0.06),
    near(1.97, 0),
  ]);
  expect(drawn(element, 'polygon')).toHaveLength(1);
});
