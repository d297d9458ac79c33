import { alongCourse, arcSteps, besideCourse, type Course, courseLength, crossing } from './curves';
import { distance, minus, type Point, plus, type Ring, unit } from './points';

/** Properties of a wall that determine its outline. */
export interface WallBody {
  readonly id: string;
  readonly course: Course;
  /** Distances of the left and right faces from the reference line, looking from its start. */
  readonly left: number;
  readonly right: number;
}

/** End of a wall: the end points of its left and right faces, looking from its start. */
interface End {
  readonly left: Point;
  readonly right: Point;
}

const CELL = 4;
const TOUCHING = 0.002;

/** The walls of one story and their joints. */
export class WallNet {
  private readonly cells = new Map<string, WallBody[]>();

  constructor(walls: readonly WallBody[]) {
    for (const wall of walls) {
      for (const key of new Set([wall.course.a, wall.course.b].flatMap(cellsNear))) {
        const cell = this.cells.get(key);
        if (cell) cell.push(wall);
        else this.cells.set(key, [wall]);
      }
    }
  }

  ends(wall: WallBody): { readonly beg: End; readonly end: End } {
    return { beg: this.endAt(wall, 'a'), end: this.endAt(wall, 'b') };
  }

  /**
   * Returns one end of a wall. If another wall ends at the same point, both are cut along the line between
   * their inner and outer corners.
   */
  private endAt(wall: WallBody, which: 'a' | 'b'): End {
    const joint = wall.course[which];
    const straight = {
      left: faceAt(wall, which, wall.left),
      right: faceAt(wall, which, -wall.right),
    };
    const other = this.neighbour(wall, which);
    if (!other) return straight;
    const otherEnd = distance(other.course.a, joint) < TOUCHING ? 'a' : 'b';
    // If both walls start or both end at the joint, the left face of one meets the right face of the other.
    const turns = which === otherEnd;
    const meet = (mine: number, theirs: number) =>
      crossing(besideCourse(wall.course, mine), besideCourse(other.course, theirs), joint);
    const left = meet(wall.left, turns ? -other.right : other.left);
    const right = meet(-wall.right, turns ? other.left : -other.right);
    const reach = 4 * (wall.left + wall.right + other.left + other.right);
    if (!left || !right || distance(left, joint) > reach || distance(right, joint) > reach) return straight;
    return { left, right };
  }

  private neighbour(wall: WallBody, which: 'a' | 'b'): WallBody | null {
    const joint = wall.course[which];
    const near = (this.cells.get(cellOf(joint)) ?? []).filter(
      (other) =>
        other.id !== wall.id &&
        (distance(other.course.a, joint) < TOUCHING || distance(other.course.b, joint) < TOUCHING),
    );
    // If several walls end at the same point, each is joined with the first of the others.
    return near[0] ?? null;
  }
}

const cellOf = ({ x, y }: Point): string => `${Math.round(x / CELL)} ${Math.round(y / CELL)}`;

/** Returns all cells close to a point, because ends that touch can be on both sides of a cell border. */
const cellsNear = ({ x, y }: Point): readonly string[] =>
  [-TOUCHING, TOUCHING].flatMap((dx) => [-TOUCHING, TOUCHING].map((dy) => cellOf({ x: x + dx, y: y + dy })));

const faceAt = ({ course }: WallBody, which: 'a' | 'b', left: number): Point =>
  alongCourse(course, which === 'a' ? 0 : courseLength(course), left).at;

/** Start and end of a gap that an opening leaves in a wall, as distances along the wall. */
export type Gap = readonly [from: number, to: number];

/**
 * Returns the polygons of a wall in plan: one for each skin in each part between two gaps. `skins` are the
 * thicknesses from the left to the right face.
 */
export function wallRings(
  wall: WallBody,
  net: WallNet,
  gaps: readonly Gap[],
  skins: readonly number[],
): readonly Ring[] {
  const { beg, end } = net.ends(wall);
  const all = courseLength(wall.course);
  const stops = solidParts(gaps, all);
  const borders = [wall.left];
  for (const skin of skins) borders.push((borders.at(-1) ?? 0) - skin);
  return stops.flatMap(([from, to]) =>
    borders.slice(1).map((right, index) => {
      const left = borders[index] ?? wall.left;
      const startOf = (side: number) =>
        from <= 0 ? onEnd(wall, beg, side) : alongCourse(wall.course, from, side).at;
      const stopOf = (side: number) =>
        to >= all ? onEnd(wall, end, side) : alongCourse(wall.course, to, side).at;
      return [
        ...face(wall, startOf(left), stopOf(left), from, to, left),
        ...face(wall, startOf(right), stopOf(right), from, to, right).toReversed(),
      ];
    }),
  );
}

function solidParts(gaps: readonly Gap[], all: number): readonly Gap[] {
  const parts: Gap[] = [];
  let from = 0;
  for (const [start, stop] of [...gaps].sort((a, b) => a[0] - b[0])) {
    if (start > from + 1e-6) parts.push([from, start]);
    from = Math.max(from, stop);
  }
  if (from < all - 1e-6) parts.push([from, all]);
  return parts;
}

/** Returns the point at which a line parallel to the reference line meets the cut at the end of the wall. */
function onEnd(wall: WallBody, { left, right }: End, side: number): Point {
  const share = (wall.left - side) / (wall.left + wall.right || 1);
  const between = plus(left, minus(right, left), share);
  const way = unit(minus(right, left));
  const carrier = { kind: 'line', at: left, way } as const;
  return crossing(besideCourse(wall.course, side), carrier, between) ?? between;
}

/** Returns the points along one long side of a polygon. */
function face(wall: WallBody, start: Point, stop: Point, from: number, to: number, side: number): Ring {
  const { course } = wall;
  if (Math.abs(course.angle) < 1e-9) return [start, stop];
  const a = alongCourse(course, from).at;
  const b = alongCourse(course, to).at;
  const angle = (course.angle * (to - from)) / courseLength(course);
  return [start, ...arcSteps({ a, b, angle }, side).slice(0, -1), stop];
}

/** Position of an opening in its wall. */
export interface PlaceInWall {
  readonly wall: WallBody;
  readonly along: number;
  readonly width: number;
}

/** Returns the area that an opening occupies in its wall, in plan. */
export function openingRing({ wall, along, width }: PlaceInWall): Ring {
  const { a, b, angle }: Course = wall.course;
  const from = along - width / 2;
  const to = along + width / 2;
  const at = (position: number, left: number) => alongCourse(wall.course, position, left).at;
  if (Math.abs(angle) < 1e-9) {
    return [at(from, wall.left), at(to, wall.left), at(to, -wall.right), at(from, -wall.right)];
  }
  const part = { a: at(from, 0), b: at(to, 0), angle: (angle * width) / courseLength({ a, b, angle }) };
  const side = (left: number) => [at(from, left), ...arcSteps(part, left)];
  return [...side(wall.left), ...side(-wall.right).toReversed()];
}
