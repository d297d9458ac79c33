import { type Point, point, polar, type Ring, rectangle } from '../geometry/points';

/**
 * A line in the plan symbol of a piece of furniture. The symbol is centred at the origin, with its back to
 * the north.
 */
export type Stroke =
  /** The first closed path of a symbol hides what is underneath it. */
  | { readonly kind: 'path'; readonly points: Ring; readonly isClosed: boolean }
  | { readonly kind: 'circle'; readonly center: Point; readonly radius: number };

type Symbol = (x: number, y: number) => readonly Stroke[];

const closed = (points: Ring): Stroke => ({ kind: 'path', points, isClosed: true });
const open = (...points: Ring): Stroke => ({ kind: 'path', points, isClosed: false });
const circle = (center: Point, radius: number): Stroke => ({ kind: 'circle', center, radius });
const box = (xMin: number, yMin: number, xMax: number, yMax: number): Stroke =>
  closed(rectangle(xMin, yMin, xMax, yMax));

/** Returns a rectangle with rounded corners. */
function soft(xMin: number, yMin: number, xMax: number, yMax: number, by: number): Stroke {
  const corners: readonly (readonly [Point, number])[] = [
    [point(xMax - by, yMin + by), -Math.PI / 2],
    [point(xMax - by, yMax - by), 0],
    [point(xMin + by, yMax - by), Math.PI / 2],
    [point(xMin + by, yMin + by), Math.PI],
  ];
  return closed(
    corners.flatMap(([center, from]) =>
      [0, 1, 2, 3].map((step) => polar(center, by, from + (step * Math.PI) / 6)),
    ),
  );
}

const seat =
  (count: number, back: number, arm: number): Symbol =>
  (x, y) => {
    const left = -x / 2 + arm;
    const right = x / 2 - arm;
    const width = (x - 2 * arm) / count;
    return [
      soft(-x / 2, -y / 2, x / 2, y / 2, 0.06),
      open(point(left, -y / 2), point(left, y / 2 - back), point(right, y / 2 - back), point(right, -y / 2)),
      ...Array.from({ length: count - 1 }, (_, index) => {
        const at = left + width * (index + 1);
        return open(point(at, -y / 2), point(at, y / 2 - back));
      }),
    ];
  };

const counter: Symbol = (x, y) => [box(-x / 2, -y / 2, x / 2, y / 2)];

const symbols: Readonly<Record<string, Symbol>> = {
  'Dining Table': (x, y) => [soft(-x / 2, -y / 2, x / 2, y / 2, 0.05)],
  Table: (x, y) => [soft(-x / 2, -y / 2, x / 2, y / 2, 0.05)],
  Chair: (x, y) => [
    soft(-x / 2, -y / 2, x / 2, y / 2, 0.07),
    open(point(-x / 2, y / 2 - 0.07), point(x / 2, y / 2 - 0.07)),
  ],
  Sofa: seat(3, 0.22, 0.18),
  Armchair: seat(1, 0.2, 0.15),
  Desk: (x, y) => [box(-x / 2, -y / 2, x / 2, y / 2), soft(-0.25, y / 2 - 0.24, 0.25, y / 2 - 0.08, 0.03)],
  Shelf: (x, y) => [
    box(-x / 2, -y / 2, x / 2, y / 2),
    ...[1, 2, 3].map((index) =>
      open(point(-x / 2 + (x * index) / 4, -y / 2), point(-x / 2 + (x * index) / 4, y / 2)),
    ),
  ],
  'Kitchen Sink': (x, y) => [
    ...counter(x, y),
    soft(-0.45, -0.2, 0, 0.2, 0.05),
    soft(0.05, -0.2, 0.5, 0.2, 0.05),
    circle(point(-0.22, 0), 0.03),
  ],
  Cooker: (x, y) => [
    ...counter(x, y),
    box(-0.3, -y / 2 + 0.04, 0.3, y / 2 - 0.04),
    ...[-0.14, 0.14].flatMap((dx) =>
      [-0.12, 0.12].map((dy) => circle(point(dx, dy), dx * dy > 0 ? 0.09 : 0.07)),
    ),
  ],
  Toilet: (x, y) => [
    soft(-x / 2, -y / 2, x / 2, y / 2 - 0.17, x / 2 - 0.02),
    box(-x / 2, y / 2 - 0.17, x / 2, y / 2),
  ],
  Basin: (x, y) => [
    soft(-x / 2, -y / 2, x / 2, y / 2, 0.08),
    soft(-x / 2 + 0.07, -y / 2 + 0.06, x / 2 - 0.07, y / 2 - 0.13, 0.09),
  ],
  Shower: (x, y) => [
    box(-x / 2, -y / 2, x / 2, y / 2),
    open(point(-x / 2, -y / 2), point(x / 2, y / 2)),
    open(point(-x / 2, y / 2), point(x / 2, -y / 2)),
    circle(point(0, 0), 0.05),
  ],
  Bathtub: (x, y) => [
    box(-x / 2, -y / 2, x / 2, y / 2),
    soft(-x / 2 + 0.07, -y / 2 + 0.07, x / 2 - 0.07, y / 2 - 0.07, 0.2),
    circle(point(x / 2 - 0.25, 0), 0.03),
  ],
  Washer: (x, y) => [box(-x / 2, -y / 2, x / 2, y / 2), circle(point(0, -0.03), 0.2)],
  Bed: (x, y) => [
    soft(-x / 2, -y / 2, x / 2, y / 2, 0.04),
    ...(x > 1.3 ? [-x / 4, x / 4] : [0]).map((at) =>
      soft(at - 0.34, y / 2 - 0.52, at + 0.34, y / 2 - 0.1, 0.08),
    ),
    open(point(-x / 2, y / 2 - 0.7), point(x / 2, y / 2 - 0.7)),
  ],
  Wardrobe: (x, y) => [
    box(-x / 2, -y / 2, x / 2, y / 2),
    open(point(-x / 2, 0), point(x / 2, 0)),
    ...Array.from({ length: Math.floor(x / 0.12) }, (_, index) => {
      const at = -x / 2 + 0.08 + index * 0.12;
      return open(point(at, -y / 2 + 0.07), point(at + 0.03, y / 2 - 0.07));
    }),
  ],
  'Pendant Lamp': (x) => [
    circle(point(0, 0), x / 2),
    open(point(-x / 2, 0), point(x / 2, 0)),
    open(point(0, -x / 2), point(0, x / 2)),
  ],
  Tree: (x) => [
    closed(
      Array.from({ length: 72 }, (_, index) =>
        polar(
          point(0, 0),
          (x / 2) * (0.93 + 0.07 * Math.sin(index * 1.05) * Math.cos(index * 0.35)),
          (index * Math.PI) / 36,
        ),
      ),
    ),
    ...Array.from({ length: 7 }, (_, index) => open(point(0, 0), polar(point(0, 0), x * 0.33, index * 0.9))),
    circle(point(0, 0), 0.09),
  ],
};

export const partNames = Object.keys(symbols);

/** Returns the plan symbol of a library part, which is a plain rectangle if none is defined. */
export const strokesOf = (part: string, x: number, y: number): readonly Stroke[] =>
  (symbols[part] ?? counter)(x, y);
