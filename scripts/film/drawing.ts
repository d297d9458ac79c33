import { bar } from './beats';
import { FRAMES, HALL, inHall } from './hall';
import { add, drawn, edgesOf, type Life, type Line, type Vec } from './solids';

const PLAN_GONE = bar(11);
const circle = (x: number, z: number, radius: number) =>
  Array.from({ length: 33 }, (_, i): Vec => {
    const angle = (i / 32) * 2 * Math.PI;
    return [x + radius * Math.cos(angle), 0.02, z + radius * Math.sin(angle)];
  });
const flat = (...points: readonly (readonly [number, number])[]) => points.map(([x, z]): Vec => [x, 0.02, z]);
const draws = (from: number, takes: number): Life => ({ from, takes, gone: PLAN_GONE });
/**
 * Draws a line at the height of the floor, which appears later. The line disappears when the hall is built.
 */
const onFloor = (points: readonly Vec[], from: number, takes: number, width: number, light: number) =>
  drawn(
    points.map(([x, , z]): Vec => [x, 0.24, z]),
    { from, takes, gone: bar(6) },
    width,
    light,
  );

/** Outlines of the digits in the style of a plotter, in a box of width 1 and height 2. */
const DIGITS = [
  '0,0 1,0 1,2 0,2 0,0',
  '0.1,1.6 0.6,2 0.6,0',
  '0,2 1,2 1,1 0,1 0,0 1,0',
  '0,2 1,2 0.4,1.1 1,1.1 1,0 0,0',
  '0.8,0 0.8,2 0,0.6 1,0.6',
  '1,2 0,2 0,1.1 1,1.1 1,0 0,0',
  '1,2 0,1.1 0,0 1,0 1,1.1 0,1.1',
  '0,2 1,2 0.3,0',
  '0,0 1,0 1,2 0,2 0,0 0,1 1,1',
  '0,0 1,0.9 1,2 0,2 0,1 1,1',
].map((stroke) => stroke.split(' ').map((point) => point.split(',').map(Number)));

/** Writes a number on the ground, readable from the side of the water. */
function written(number: number, x: number, z: number, height: number, life: Life): readonly Line[] {
  const digits = [...String(number)].map(Number);
  const step = height * 0.75;
  const left = z + (digits.length * step - height * 0.25) / 2;
  return digits.flatMap((digit, i) => {
    const stroke = (DIGITS[digit] ?? []).map(([right = 0, up = 0]): readonly [number, number] => [
      x + height / 2 - (up * height) / 2,
      left - i * step - (right * height) / 2,
    ]);
    return drawn(flat(...stroke), life, 1.8, 0.8);
  });
}

/**
 * Returns the plan: the first line, the numbered axes, and the outlines of everything that stands on them.
 */
function plan(): readonly Line[] {
  const axes = FRAMES.flatMap((z, i) => {
    const from = bar(1) + i * 0.16;
    const middle = z - 0.25;
    return [
      ...drawn(flat([-15, middle], [15, middle]), draws(from, 1.2), 1.6, 0.3),
      ...drawn(circle(-15.9, middle, 0.9), draws(from + 0.2, 0.8), 2, 0.6),
      ...written(i + 1, -15.9, middle, 0.85, draws(from + 0.7, 0.5)),
    ];
  });
  const feet = FRAMES.flatMap((z, i) =>
    [222.627, 527.6].flatMap((x, side) => {
      const [left] = inHall([x, 0]);
      const right = left + (side ? 2.08 : 1.73);
      const outline = flat([left, z], [right, z], [right, z - 0.5], [left, z - 0.5], [left, z]);
      const from = bar(2) + i * 0.1 + side * 0.3;
      return [
        ...onFloor(outline, from, 0.5, 3.2, 1),
        ...onFloor(flat([left, z], [right, z - 0.5]), from + 0.4, 0.3, 1.6, 0.8),
      ];
    }),
  );
  const measures = FRAMES.flatMap((z, i) => {
    const from = bar(2) + i * 0.12;
    const middle = z - 0.25;
    const tick = drawn(flat([13.4, middle - 0.4], [12.6, middle + 0.4]), draws(from, 0.2), 2.2, 0.8);
    return i === 0 ? tick : [...tick, ...written(4500, 12.3, z + 2, 0.6, draws(from + 0.1, 0.8))];
  });
  const floor = flat([-9, 19.5], [9.6, 19.5], [9.6, -19.5], [-9, -19.5], [-9, 19.5]);
  return [
    ...drawn(flat([0, 45], [0, -45]), { from: 0.3, takes: 3.4, gone: bar(4) }, 2.4, 0.9),
    ...axes,
    ...drawn(flat([13, 18.6], [13, -19.1]), draws(bar(2) - 0.3, 1.6), 1.6, 0.5),
    ...measures,
    ...onFloor(floor, bar(1, 3), 2.6, 3, 0.9),
    ...feet,
    ...onFloor(flat([-1.2, 12], [0.2, 12], [0.2, -12], [-1.2, -12], [-1.2, 12]), bar(2), 1.8, 2, 0.6),
    ...[0, 1, 2, 3].flatMap((i) =>
      drawn(flat([9.6 + i * 0.5, -3], [9.6 + i * 0.5, 3]), draws(bar(2, 2) + i * 0.15, 0.5), 2, 0.6),
    ),
  ];
}

/** Returns the contour lines of the land on one side and of the water on the other. */
function site(): readonly Line[] {
  const shore = (x: number, z: number, i: number) =>
    x + Math.sin(z * 0.07 + i * 0.35) * (1.6 + i * 0.25) + Math.sin(z * 0.031 - i * 0.2) * 3;
  const curve = (x: number, i: number) =>
    Array.from({ length: 121 }, (_, step): Vec => {
      const z = 60 - step;
      return [shore(x, z, i), 0.01, z];
    });
  const land = Array.from({ length: 12 }, (_, i) =>
    drawn(curve(-21 - i * (2.2 + i * 0.12), i), draws(bar(0, 1) + i * 0.22, 4.5), 1.6, 0.34 - i * 0.015),
  );
  const water = Array.from({ length: 7 }, (_, i) =>
    drawn(
      curve(20 + i * i * 0.55, -i),
      draws(bar(0, 2) + i * 0.25, 4),
      i === 0 ? 2.6 : 1.4,
      0.6 / (1 + i * 0.6),
    ),
  );
  return [...land, ...water].flat();
}

function trees(): readonly Line[] {
  return [
    [-15, 24, 2.1],
    [-18, 17, 2.6],
    [-14.5, 29, 1.6],
    [-19, -9, 2.4],
    [-16.5, -15, 1.9],
    [-20, -21, 2.7],
    [-14, -25, 2],
    [13, -26, 2.2],
    [16, -21, 1.7],
    [14, 27, 2],
    [-5, -38, 2.4],
    [4.5, -43, 2.8],
    [9, -36, 1.8],
    [-1, -52, 2.2],
  ].flatMap(([x = 0, z = 0, radius = 1], i) => {
    const from = bar(1, 2) + i * 0.18;
    const stem: readonly Vec[] = [
      [x, 0, z],
      [x, radius * 3.4, z],
    ];
    const rises = bar(4) + i * 0.15;
    const crown = [0, 1, 2, 3].flatMap((turn) => {
      const way: Vec = [Math.cos((turn * Math.PI) / 4), 0, Math.sin((turn * Math.PI) / 4)];
      const ring = Array.from({ length: 33 }, (_, step): Vec => {
        const angle = (step / 32) * 2 * Math.PI;
        return add([x, radius * (2.4 - 1.2 * Math.cos(angle)), z], way, radius * Math.sin(angle));
      });
      return drawn(ring, draws(rises + 0.6, 1.6), 1.4, 0.3);
    });
    return [
      ...drawn(circle(x, z, radius), draws(from, 1), 1.8, 0.5),
      ...drawn(stem, draws(rises, 0.8), 1.8, 0.5),
      ...crown,
    ];
  });
}

export const DRAWING: readonly Line[] = [
  ...site(),
  ...plan(),
  ...trees(),
  ...HALL.filter(({ tone }) => tone > 0).flatMap((solid) => edgesOf(solid, 1.5, 0.5)),
];
