import { MARK_INK } from '../../src/renderer/kit/logo/markShape';
import { BEAT, bar } from './beats';
import { add, box, type Solid, type Vec } from './solids';

/** Metres per unit of the logo drawing. The logo's mark has the shape of the hall's frames. */
const SCALE = 0.045;
const ORIGIN = { x: 398.238, y: 535.004 };
export const inHall = ([x, y]: readonly [number, number], z = 0): Vec => [
  (x - ORIGIN.x) * SCALE,
  (ORIGIN.y - y) * SCALE,
  z,
];

export const FRAMES = Array.from({ length: 9 }, (_, i) => 18 - i * 4.5);
const END = FRAMES.at(-1) ?? 0;
/** Returns the time at which the leg of a frame lands. One lands on each beat. */
const landingOf = (frame: number) => bar(5, FRAMES.length - 1 - frame);

const UNDRESSED = bar(11, 1.6);
const BARE = bar(12, 0.2);
const [MAST = [], LEG = []] = MARK_INK;

function frames(): readonly Solid[] {
  return FRAMES.flatMap((z, i) => {
    const lands = landingOf(i);
    const beam = (ink: typeof MAST, axis: Vec, begins: number, takes: number): Solid => ({
      outline: ink.map((point) => inHall(point, z)),
      depth: [0, 0, -0.5],
      axis,
      life: { from: begins, takes, gone: BARE },
      tone: 0.9,
    });
    return [
      beam(MAST, [0.54, 0.84, 0], lands - 3 * BEAT, 2 * BEAT),
      beam(LEG, [0.75, -0.66, 0], lands - BEAT, BEAT),
    ];
  });
}

/** Returns slats along the hall, on the outer side of a beam. */
function slats(
  from: Vec,
  to: Vec,
  count: number,
  size: readonly [number, number],
  begins: number,
  tone: number,
) {
  const along = add(to, from, -1);
  const length = Math.hypot(...along);
  const way: Vec = [along[0] / length, along[1] / length, 0];
  const out: Vec = [-way[1], way[0], 0];
  return Array.from({ length: count }, (_, i): Solid => {
    const start = add(add(add(from, along, (i + 0.2) / count), out, 0.06), [0, 0, 1], FRAMES[0] ?? 0);
    const end = add(start, way, size[0]);
    return {
      outline: [start, end, add(end, out, size[1]), add(start, out, size[1])],
      depth: [0, 0, END - 18.5],
      axis: [0, 0, 1],
      life: { from: begins + i * 0.05, takes: 4 * BEAT, gone: UNDRESSED },
      tone,
      airy: true,
    };
  });
}

function ground(): readonly Solid[] {
  const up: Vec = [0, 1, 0];
  const slab = {
    axis: [0, 0, -1] as Vec,
    life: { from: bar(3), takes: 4 * BEAT, gone: UNDRESSED },
    tone: 0.36,
  };
  const furniture = { axis: up, life: { from: bar(6, 2), takes: 2 * BEAT, gone: UNDRESSED }, tone: 0.8 };
  return [
    {
      ...box([-120, -0.3, -120], [120, 0, 120], { ...slab, tone: -0.032 }),
      life: { from: -9, takes: 1, gone: UNDRESSED },
    },
    box([-9, 0, -19.5], [9.6, 0.22, 19.5], slab),
    ...[0, 1, 2].map((i) => box([9.6 + i * 0.5, 0, -3], [10.1 + i * 0.5, 0.165 - i * 0.055, 3], slab)),
    box([-1.2, 1, -12], [0.2, 1.08, 12], furniture),
    ...[-11, -5.5, 0, 5.5, 11].map((z) => box([-0.9, 0.22, z - 0.1], [-0.1, 1, z + 0.1], furniture)),
    ...[-2.2, 1.1].map((x) => box([x, 0.55, -12], [x + 0.4, 0.65, 12], furniture)),
  ];
}

type Shape = readonly (readonly [across: number, up: number])[];
const BODY: Shape = [
  [-0.07, 0],
  [0.07, 0],
  [0.19, 0.85],
  [0.22, 1.36],
  [0.15, 1.46],
  [-0.15, 1.46],
  [-0.22, 1.36],
  [-0.19, 0.85],
];
const HEAD: Shape = Array.from({ length: 12 }, (_, i) => [
  0.1 * Math.cos((i * Math.PI) / 6),
  1.64 + 0.13 * Math.sin((i * Math.PI) / 6),
]);

/** Returns flat figures of people, like the cardboard ones of architectural models. */
function people(): readonly Solid[] {
  const places: readonly (readonly [number, number, number])[] = [
    [3.6, 14, 0.3],
    [4.5, 13.4, -0.5],
    [-3.4, 6, 0.5],
    [3.2, 2.5, 0.2],
    [2.5, -4, -0.4],
    [-3.6, -8, 0.4],
    [7.4, 22.5, 0.9],
    [8.4, 23, 0.2],
    [-2, 24, -0.6],
    [13, 1, 1.4],
    [14.2, 0.2, 0.3],
    [3.9, -13, 0.8],
    [12, 12, 0.4],
  ];
  return places.flatMap(([x, z, turn], i) => {
    const side: Vec = [Math.cos(turn), 0, Math.sin(turn)];
    const floor = Math.abs(x) < 9 && Math.abs(z) < 19.5 ? 0.22 : 0;
    const size = 0.94 + ((i * 7) % 5) * 0.03;
    return [BODY, HEAD].map((shape) => ({
      outline: shape.map(([across, up]) => add([x, floor + up * size, z], side, across * size)),
      depth: [-side[2] * 0.05, 0, side[0] * 0.05],
      axis: [0, 1, 0],
      life: { from: bar(7) + i * 0.1, takes: BEAT, gone: UNDRESSED },
      tone: 0.75,
    }));
  });
}

export const HALL: readonly Solid[] = [
  ...ground(),
  ...frames(),
  ...slats(inHall([222.627, 475]), inHall([409, 184.31]), 24, [0.42, 0.14], bar(6, 1), 0.8),
  ...slats(inHall([405.4, 341.1]), inHall([573.849, 490.5]), 9, [0.1, 0.16], bar(6, 3), 0.7),
  ...people(),
];
