import { expect, test } from 'vitest';
import type { PlanRing } from '../../../../../shared/cad/plan';
import { signedArea } from '../../../../../shared/geometry/rings';
import type { SketchLine } from '../../editorTypes';
import { sketchPolygon, sketchRectangle } from './sketchLines';
import { validateRevitSketch } from './validateRevitSketch';

type Line = readonly [ax: number, ay: number, bx: number, by: number];

/** The id of each line is its index. */
const sketch = (...lines: readonly Line[]): readonly SketchLine[] =>
  lines.map(([ax, ay, bx, by], at) => ({ id: `${at}`, a: { x: ax, y: ay }, b: { x: bx, y: by } }));

const rectangle = (x: number, y: number, width: number, height: number): readonly Line[] => [
  [x, y, x + width, y],
  [x + width, y, x + width, y + height],
  [x + width, y + height, x, y + height],
  [x, y + height, x, y],
];

const check = (lines: readonly SketchLine[], open = false) =>
  validateRevitSketch(lines, { open, reach: 0.5 });
const corners = (ring: PlanRing = []) =>
  ring.map(({ x, y }) => [x, y].map((at) => Math.round(at * 1e6) / 1e6));

const CROSSING = 'Lines must not intersect.';
const OPEN = 'Lines must be in closed loops. The highlighted lines are open at one end.';
const BRANCHING = 'Lines must not meet more than two at a corner.';
const APART = 'The sketch has more than one outer boundary: sketch one floor at a time.';

test.each([
  ['nothing', [], 'Sketch the boundary first.', []],
  ['a line of 5 mm', [...rectangle(0, 0, 4, 3), [0, 0, 0.005, 0]], 'Line is too short.', ['4']],
  [
    'three lines at a corner',
    [
      [0, 0, 2, 0],
      [2, 0, 4, 0],
      [2, 0, 2, 2],
    ],
    BRANCHING,
    ['0', '1', '2'],
  ],
  [
    'a line there and back',
    [
      [0, 0, 2, 0],
      [2, 0, 0, 0],
    ],
    OPEN,
    ['0', '1'],
  ],
  [
    'a bow tie',
    [
      [0, 0, 4, 3],
      [4, 3, 4, 0],
      [4, 0, 0, 3],
      [0, 3, 0, 0],
    ],
    CROSSING,
    ['0', '2'],
  ],
  [
    'a narrow strip that is open at one end',
    [
      [0, 0, 4, 0],
      [0, 0, 0, 0.4],
      [0, 0.4, 4, 0.4],
    ],
    OPEN,
    ['2', '1', '0'],
  ],
  ['two loops that cross', [...rectangle(0, 0, 4, 3), ...rectangle(3, 1, 4, 1)], CROSSING, [...'01234567']],
  ['two loops apart', [...rectangle(9, 0, 1, 1), ...rectangle(0, 0, 4, 3)], APART, [...'0123']],
  [
    'a loop in a hole',
    [...rectangle(0, 0, 9, 9), ...rectangle(1, 1, 7, 7), ...rectangle(3, 3, 2, 2)],
    'A loop cannot be inside a hole.',
    ['8', '9', '10', '11'],
  ],
] as const)('%s is not a valid outline', (_, lines, problem, culprits) => {
  expect(check(sketch(...lines))).toMatchObject({ problem, culprits, loops: [] });
});

test.each([
  ['end short of its corners', 0.3],
  ['run past them', -0.3],
])('lines that %s are joined there', (_, miss) => {
  const lines = (by: number): readonly Line[] => [
    [by, 0, 4 - by, 0],
    [4, by, 4, 3 - by],
    [4 - by, 3, by, 3],
    [0, 3 - by, 0, by],
  ];
  const { loops, problem } = check(sketch(...lines(miss)));
  expect(problem).toBeNull();
  expect(corners(loops[0]?.points)).toEqual([
    [0, 0],
    [4, 0],
    [4, 3],
    [0, 3],
  ]);
  expect(check(sketch(...lines(2 * miss))).problem).not.toBeNull();
});

test('a gap in a straight side is closed in its middle', () => {
  const [, ...others] = rectangle(0, 0, 4, 3);
  const { loops, problem } = check(sketch([0, 0, 1.8, 0], [2.2, 0, 4, 0], ...others));
  expect(problem).toBeNull();
  expect(corners(loops[0]?.points)).toContainEqual([2, 0]);
});

test("a line that ends near a corner doesn't pull other lines away from it", () => {
  const lines = sketch(...rectangle(0, 0, 4, 3), [-2, 0, -0.3, 0]);
  expect(check(lines)).toMatchObject({ problem: BRANCHING, culprits: ['0', '3', '4'] });
});

test('holes have the opposite direction of the outline, and each line keeps its edge', () => {
  const drawn = [
    ...sketchRectangle({ x: 1, y: 1 }, { x: 2, y: 2 }),
    ...sketchRectangle({ x: 4, y: 0 }, { x: 0, y: 3 }),
  ];
  const backwards = drawn.map(({ a, b, ...line }) => ({ ...line, a: b, b: a })).toReversed();
  for (const lines of [drawn, backwards]) {
    const { loops } = check(lines);
    expect(loops.map(({ points }) => signedArea(points))).toEqual([12, -1]);
    for (const { points, segments } of loops) {
      const ends = segments.map((id, at) => [
        id,
        corners([points[at], points[(at + 1) % 4]].flatMap((p) => p ?? [])),
      ]);
      for (const [id, edge] of ends) {
        const line = lines.find((each) => each.id === id);
        expect(corners(line && [line.a, line.b]).sort()).toEqual([...(edge ?? [])].sort());
      }
    }
  }
});

test('the path of a railing can be open or closed, but not disconnected or crossing itself', () => {
  expect(check([], true).problem).toBe('Sketch the railing path first.');
  const angle: readonly Line[] = [
    [2, 0, 2, 2],
    [0, 0, 2, 0],
  ];
  expect(corners(check(sketch(...angle), true).path?.points)).toEqual([
    [0, 0],
    [2, 0],
    [2, 2],
  ]);
  const round = check(sketch(...rectangle(0, 0, 4, 3)), true);
  expect([round.path, round.loops.length]).toEqual([null, 1]);
  expect(check(sketch(...angle, [9, 9, 9, 8]), true)).toMatchObject({
    problem: 'The railing path must be one connected chain of lines.',
    culprits: ['2'],
  });
  expect(check(sketch(...angle, [2, 2, 1, 2], [1, 2, 1, -1]), true)).toMatchObject({
    problem: CROSSING,
    culprits: ['1', '3'],
  });
});

test('a polygon starts at the clicked corner', () => {
  const [first, ...others] = sketchPolygon({ x: 0, y: 0 }, { x: 0, y: 2 }, 3);
  expect(first?.a).toEqual({ x: 0, y: 2 });
  expect(others.at(-1)?.b).toBe(first?.a);
  expect(check([...(first ? [first] : []), ...others]).problem).toBeNull();
});
