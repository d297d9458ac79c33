import { point, polar, rectangle } from '../geometry/points';
import type { Solid } from '../geometry/solids';

type Build = (x: number, y: number, z: number) => readonly Solid[];

const box = (
  surface: string,
  [xMin, yMin, bottom]: readonly [number, number, number],
  [xMax, yMax, top]: readonly [number, number, number],
): Solid => ({ kind: 'prism', surface, outline: rectangle(xMin, yMin, xMax, yMax), bottom, top });

const legs = (x: number, y: number, top: number, width: number): readonly Solid[] =>
  [-1, 1].flatMap((right) =>
    [-1, 1].map((back) => {
      const atX = right * (x / 2 - width);
      const atY = back * (y / 2 - width);
      return box('Oak', [atX - width / 2, atY - width / 2, 0], [atX + width / 2, atY + width / 2, top]);
    }),
  );

const table: Build = (x, y, z) => [
  ...legs(x, y, z - 0.04, 0.06),
  box('Oak', [-x / 2, -y / 2, z - 0.04], [x / 2, y / 2, z]),
];

const seat: Build = (x, y, z) => [
  box('Textile', [-x / 2, -y / 2, 0.1], [x / 2, y / 2, 0.42]),
  box('Textile', [-x / 2, y / 2 - 0.2, 0.42], [x / 2, y / 2, z]),
  ...[-1, 1].map((side) =>
    box(
      'Textile',
      [side < 0 ? -x / 2 : x / 2 - 0.15, -y / 2, 0.42],
      [side < 0 ? -x / 2 + 0.15 : x / 2, y / 2 - 0.2, 0.6],
    ),
  ),
];

const crown = (radius: number, bottom: number, top: number): Solid => ({
  kind: 'prism',
  surface: 'Leaves',
  outline: Array.from({ length: 14 }, (_, index) => polar(point(0, 0), radius, (index * Math.PI) / 7)),
  bottom,
  top,
});

const builds: Readonly<Record<string, Build>> = {
  'Dining Table': table,
  Table: table,
  Desk: table,
  Chair: (x, y, z) => [
    ...legs(x, y, 0.42, 0.04),
    box('Oak', [-x / 2, -y / 2, 0.42], [x / 2, y / 2, 0.46]),
    box('Oak', [-x / 2, y / 2 - 0.04, 0.46], [x / 2, y / 2, z]),
  ],
  Sofa: seat,
  Armchair: seat,
  Bed: (x, y, z) => [
    box('Oak', [-x / 2, -y / 2, 0], [x / 2, y / 2, z * 0.55]),
    box('White', [-x / 2 + 0.04, -y / 2 + 0.04, z * 0.55], [x / 2 - 0.04, y / 2 - 0.04, z]),
    box('Oak', [-x / 2, y / 2 - 0.05, z * 0.55], [x / 2, y / 2, z + 0.4]),
  ],
  'Kitchen Sink': (x, y, z) => [
    box('White', [-x / 2, -y / 2, 0], [x / 2, y / 2, z - 0.04]),
    box('Oak', [-x / 2, -y / 2, z - 0.04], [x / 2, y / 2, z]),
  ],
  Cooker: (x, y, z) => [
    box('White', [-x / 2, -y / 2, 0], [x / 2, y / 2, z - 0.04]),
    box('Oak', [-x / 2, -y / 2, z - 0.04], [x / 2, y / 2, z]),
    box('Steel', [-0.3, -y / 2 + 0.04, z], [0.3, y / 2 - 0.04, z + 0.01]),
  ],
  Shelf: (x, y, z) => [box('Oak', [-x / 2, -y / 2, 0], [x / 2, y / 2, z])],
  Wardrobe: (x, y, z) => [box('White', [-x / 2, -y / 2, 0], [x / 2, y / 2, z])],
  Tree: (x, _y, z) => [
    box('Oak', [-0.09, -0.09, 0], [0.09, 0.09, z * 0.4]),
    crown(x * 0.36, z * 0.3, z * 0.42),
    crown(x * 0.5, z * 0.42, z * 0.75),
    crown(x * 0.36, z * 0.75, z * 0.9),
    crown(x * 0.18, z * 0.9, z),
  ],
};

/**
 * Returns the solids of a piece of furniture. It stands on the floor, centred at the origin, with its back to
 * the north.
 */
export const furnitureOf = (part: string, x: number, y: number, z: number): readonly Solid[] =>
  (builds[part] ?? ((...size) => [box('White', [-x / 2, -y / 2, 0], [x / 2, y / 2, size[2]])]))(x, y, z);
