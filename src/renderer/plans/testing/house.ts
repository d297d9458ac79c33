import type { PlanBox, PlanPoint, PlanRing } from '../../../shared/cad/plan';

// A small house used by both fixtures: one story of 12 by 8 metres with four rooms and an entrance in the
// east.

export const at = (x: number, y: number): PlanPoint => ({ x, y });

export const rectangle = (x0: number, y0: number, x1: number, y1: number): PlanPoint[] => [
  at(x0, y0),
  at(x1, y0),
  at(x1, y1),
  at(x0, y1),
];

export const box = (
  [xMin, yMin, xMax, yMax]: readonly [number, number, number, number],
  zMin: number,
  zMax: number,
): PlanBox => ({ xMin, yMin, zMin, xMax, yMax, zMax });

export interface HouseWall {
  readonly name: string;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly left: number;
  readonly right: number;
  /** Whether both ends are mitred with the neighbouring walls. */
  readonly isOuter: boolean;
}

export interface HouseOpening {
  readonly name: string;
  readonly kind: 'door' | 'window';
  readonly wall: string;
  /** Distance from the start of the wall to the centre of the opening. */
  readonly along: number;
  readonly width: number;
  readonly reflected: boolean;
  readonly oSide: boolean;
}

const outer = (name: string, a: PlanPoint, b: PlanPoint): HouseWall => ({
  name,
  a,
  b,
  left: 0.4,
  right: 0,
  isOuter: true,
});
const partition = (name: string, a: PlanPoint, b: PlanPoint): HouseWall => ({
  name,
  a,
  b,
  left: 0.06,
  right: 0.06,
  isOuter: false,
});

/** The outer walls run counterclockwise along their outer face. */
export const WALLS: readonly HouseWall[] = [
  outer('South wall', at(0, 0), at(12, 0)),
  outer('East wall', at(12, 0), at(12, 8)),
  outer('North wall', at(12, 8), at(0, 8)),
  outer('West wall', at(0, 8), at(0, 0)),
  partition('Living room partition', at(7, 0.4), at(7, 7.6)),
  partition('Bedroom partition', at(7.06, 3.2), at(11.6, 3.2)),
  partition('Bathroom partition', at(7.06, 5.4), at(11.6, 5.4)),
];

const opening = (
  kind: 'door' | 'window',
  name: string,
  wall: string,
  along: number,
  width: number,
  [reflected, oSide]: readonly [boolean, boolean] = [false, false],
): HouseOpening => ({ name, kind, wall, along, width, reflected, oSide });

export const OPENINGS: readonly HouseOpening[] = [
  opening('door', 'Front door', 'East wall', 4.3, 1, [false, false]),
  opening('door', 'Living room door', 'Living room partition', 3.9, 0.9, [true, false]),
  opening('door', 'Bedroom door', 'Bedroom partition', 0.9, 0.8, [false, true]),
  opening('door', 'Bathroom door', 'Bathroom partition', 0.9, 0.8, [false, false]),
  opening('window', 'Terrace window', 'South wall', 3.5, 3),
  opening('window', 'Bedroom window', 'South wall', 9.3, 1.6),
  opening('window', 'Bathroom window', 'North wall', 2.6, 0.8),
  opening('window', 'Garden window', 'North wall', 8.5, 2),
  opening('window', 'West window', 'West wall', 5, 1.6),
];

export const ROOMS: readonly { name: string; number: string; outline: PlanRing; stamp: PlanPoint }[] = [
  { name: 'Living room', number: '01', outline: rectangle(0.4, 0.4, 6.94, 7.6), stamp: at(3, 4.9) },
  { name: 'Bedroom', number: '02', outline: rectangle(7.06, 0.4, 11.6, 3.14), stamp: at(8, 1.4) },
  { name: 'Hall', number: '03', outline: rectangle(7.06, 3.26, 11.6, 5.34), stamp: at(9.4, 4.3) },
  { name: 'Bathroom', number: '04', outline: rectangle(7.06, 5.46, 11.6, 7.6), stamp: at(9.4, 6.6) },
];

/** Returns a point at a distance along a wall, moved `left` metres to its left. */
export function onWall({ a, b }: HouseWall, along: number, left: number): PlanPoint {
  const length = Math.hypot(b.x - a.x, b.y - a.y);
  const x = (b.x - a.x) / length;
  const y = (b.y - a.y) / length;
  return at(a.x + x * along - y * left, a.y + y * along + x * left);
}

/**
 * Returns the cut areas of a wall layer, without the openings. `from` and `to` are the distances of the layer
 * from the reference line.
 */
export function wallRings(wall: HouseWall, from = -wall.right, to = wall.left): PlanRing[] {
  const length = Math.hypot(wall.b.x - wall.a.x, wall.b.y - wall.a.y);
  const gaps = OPENINGS.filter((one) => one.wall === wall.name)
    .sort((a, b) => a.along - b.along)
    .flatMap(({ along, width }) => [along - width / 2, along + width / 2]);
  const ends = [0, ...gaps, length];
  const corner = (along: number, left: number) => {
    const mitre = wall.isOuter ? (along === 0 ? left : along === length ? -left : 0) : 0;
    return onWall(wall, along + mitre, left);
  };
  return ends.flatMap((start, index) => {
    const end = ends[index + 1];
    if (index % 2 === 1 || end === undefined) return [];
    return [[corner(start, from), corner(end, from), corner(end, to), corner(start, to)]];
  });
}

/**
 * Returns the four corners of an opening: two on the reference side of the wall, then two on the other side.
 */
export function openingRing({ wall: name, along, width }: HouseOpening): PlanPoint[] {
  const wall = wallNamed(name);
  const from = along - width / 2;
  const to = along + width / 2;
  return [
    onWall(wall, from, -wall.right),
    onWall(wall, to, -wall.right),
    onWall(wall, to, wall.left),
    onWall(wall, from, wall.left),
  ];
}

export function wallNamed(name: string): HouseWall {
  const wall = WALLS.find((one) => one.name === name);
  if (!wall) throw new Error(`The house has no ${name}`);
  return wall;
}

export function boxAround(ring: PlanRing, zMin: number, zMax: number): PlanBox {
  const xs = ring.map(({ x }) => x);
  const ys = ring.map(({ y }) => y);
  return box([Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)], zMin, zMax);
}
