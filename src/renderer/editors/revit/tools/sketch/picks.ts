import type { PlanElement, PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { pointDistance, pointInRing } from '../../../../../shared/geometry/rings';
import type { SnapSegment } from '../../../../plans/snap/snapTypes';
import { type PlanLine, parallelLine } from '../LineDraft';
import { wallFaceLine } from './sketchLines';

/** Maximum distance in metres between the ends of connected walls. */
const MEETING = 0.02;
/** Distance in metres from a wall's line at which a point is tested to find the inner side. */
const BESIDE = 0.05;

export interface WallChain {
  readonly walls: readonly PlanElement[];
  /** Corners of the walls, if they form a closed ring. */
  readonly ring: PlanRing | null;
}

const meets = (a: PlanPoint, b: PlanPoint): boolean => pointDistance(a, b) < MEETING;

/** Returns a wall and all straight walls connected to it, end to end. */
export function connectedWalls(elements: readonly PlanElement[], picked: PlanElement): WallChain {
  if (!picked.wall) return { walls: [], ring: null };
  const { a: start, b: end } = picked.wall;
  const left = elements.filter(({ guid, wall }) => wall && !wall.arc && guid !== picked.guid);
  /** Removes the next wall at a point from `left`, and returns it with its other end. */
  const take = (point: PlanPoint) => {
    const at = left.findIndex(({ wall }) => wall && (meets(wall.a, point) || meets(wall.b, point)));
    const [element] = at < 0 ? [] : left.splice(at, 1);
    const wall = element?.wall;
    return element && wall ? { element, end: meets(wall.a, point) ? wall.b : wall.a } : null;
  };
  const walls = [picked];
  const corners = [start, end];
  for (let next = take(end); next; next = take(next.end)) {
    walls.push(next.element);
    if (walls.length > 2 && meets(next.end, start)) return { walls, ring: corners };
    corners.push(next.end);
  }
  for (let before = take(start); before; before = take(before.end)) walls.unshift(before.element);
  return { walls, ring: null };
}

/**
 * Returns the faces on the side of the pointer. For a closed ring, these are either all inner or all outer
 * faces.
 */
export function chainFaces(
  { walls, ring }: WallChain,
  pointer: PlanPoint,
  offset: number,
): readonly { readonly wall: string; readonly line: PlanLine }[] {
  return walls.flatMap(({ guid, wall }) => {
    if (!wall) return [];
    const { a, b } = wall;
    const { x, y } = segmentNormal(a, b);
    const leftPoint = { x: (a.x + b.x) / 2 + x * BESIDE, y: (a.y + b.y) / 2 + y * BESIDE };
    const isLeft = ring
      ? pointInRing(leftPoint, ring) === pointInRing(pointer, ring)
      : sideOf([a, b], pointer) === 1;
    return [{ wall: guid, line: wallFaceLine(wall, isLeft ? 1 : -1, offset) }];
  });
}

/** Returns a line along an edge, moved towards the pointer. */
export function edgeLine({ ax, ay, bx, by }: SnapSegment, pointer: PlanPoint, offset: number): PlanLine {
  const edge: PlanLine = [
    { x: ax, y: ay },
    { x: bx, y: by },
  ];
  return parallelLine(edge, sideOf(edge, pointer) * offset);
}

/** Returns 1 if the point is to the left of the line, otherwise -1. */
function sideOf([a, b]: PlanLine, point: PlanPoint): 1 | -1 {
  return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x) >= 0 ? 1 : -1;
}
