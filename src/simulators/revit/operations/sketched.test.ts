import { beforeEach, expect, test } from 'vitest';
import type { Document } from '../Document';
import { isShown, planRecord } from '../planRecords';
import { planOf } from '../routes/plans';
import { seedDocument } from '../seed';
import { boxOf, solidsOf } from '../shapes';
import { runBatch } from './runBatch';

let document: Document;
beforeEach(() => {
  document = seedDocument('/house.rvt', 'House', 1);
});

const OUTLINE = [
  [20, 0],
  [26, 0],
  [26, 4],
  [20, 4],
];
const levels = () => document.levels().map(({ id }) => ({ id }));

function create(kind: string, data: Readonly<Record<string, unknown>>) {
  const [level, upper] = levels();
  const view = { id: planOf(document, document.levels()[0] ?? fail(), {}).view?.id };
  const places = { level, view, base_level: level, top_level: upper, width: 1 };
  const operation = { op: 'revit.create', key: 'a', kind, data: { ...places, ...data } };
  const { results } = runBatch(document, { operations: [operation] });
  return document.elements.get(results[0]?.created?.[0] ?? -1) ?? fail();
}

const fail = (): never => {
  throw new Error('There is none');
};

const run = (x: number, length: number, risers: number) => ({ a: [x, 0], b: [x, length], risers });

test.each([
  ['Floor', { outline: OUTLINE }, 'floor', 'floor', true],
  ['Ceiling', { outline: OUTLINE, offset: 2.5 }, 'ceiling', 'ceiling', true],
  ['Roof', { outline: OUTLINE, slope_deg: 30 }, 'roof', 'floor ceiling', true],
  ['Railing', { path: OUTLINE, closed: true }, 'railing', 'floor', true],
  ['Stairs', { runs: [run(20, 2, 8), run(22, 2, 8)] }, 'stair', 'floor', true],
  ['FilledRegion', { outline: OUTLINE }, 'region', 'floor', false],
  ['RevisionCloud', { outline: OUTLINE }, 'cloud', 'floor', false],
])(
  'a %s is visible in its plans and, if it is built, in the 3D model',
  (kind, data, record, views, isBuilt) => {
    const made = create(kind, data);
    const [ground] = document.levels();
    const plans = ['floor', 'ceiling'].map((view_kind) => planOf(document, ground ?? fail(), { view_kind }));
    expect(
      plans
        .filter((plan) => isShown(document, made, plan))
        .map((plan) => plan.kind)
        .join(' '),
    ).toBe(views);
    expect(planRecord(document, made, plans[0] ?? fail()).kind).toBe(record);
    expect(solidsOf(document, made).length > 0).toBe(isBuilt);
  },
);

test('a roof rises from its sloping edges', () => {
  const heightOf = (data: object) => {
    const { min, max } = boxOf(document, create('Roof', { outline: OUTLINE, ...data })) ?? fail();
    return max[2] - min[2];
  };
  const flat = heightOf({});
  expect(heightOf({ slope_deg: 45 })).toBeCloseTo(flat + 2);
  expect(heightOf({ slopes: [{ edge: 0, slope_deg: 45 }] })).toBeCloseTo(flat + 4);
});

test.each([
  ['Floor', { outline: [OUTLINE[0], OUTLINE[2], OUTLINE[1], OUTLINE[3]] }, 'cross'],
  [
    'Floor',
    {
      loops: [
        OUTLINE,
        [
          [0, 0],
          [1, 0],
          [1, 1],
        ],
      ],
    },
    'more than one outline',
  ],
  [
    'Roof',
    {
      loops: [
        OUTLINE,
        [
          [21, 1],
          [22, 1],
          [22, 2],
        ],
      ],
    },
    'one loop',
  ],
  ['Ceiling', { point: [90, 90] }, 'no room'],
  ['FilledRegion', { outline: OUTLINE, line_style: { name: 'Dotted' } }, 'no line style'],
  ['Stairs', { runs: [run(20, 4, 15)] }, 'has 15 risers and needs 16'],
  ['Stairs', { runs: [run(20, 2, 16)] }, 'too short for its treads'],
])('refuses to create a %s from %j', (kind, data, reason) => {
  expect(() => create(kind, data)).toThrow(reason);
});
