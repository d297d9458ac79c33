import { numberOf } from '../frame/values';
import { alongCourse, courseLength } from '../geometry/curves';
import {
  band,
  boundsOf,
  distance,
  type Point,
  plus,
  polar,
  type Ring,
  turned,
  turnedRectangle,
} from '../geometry/points';
import type { Solid } from '../geometry/solids';
import {
  type Gap,
  openingRing,
  type PlaceInWall,
  type WallBody,
  WallNet,
  wallRings,
} from '../geometry/walls';
import { openingFilling } from '../house/fittings';
import { furnitureOf } from '../house/furniture';
import type { Document } from './Document';
import type { Element, Shape } from './elements';
import { isVertical, joinedWith, slopingSolid } from './mep';
import { roofPlanes } from './roofs';
import { stairOutline, stairSolids } from './stairs';

export interface Box {
  readonly min: readonly [number, number, number];
  readonly max: readonly [number, number, number];
}

type WallShape = Extract<Shape, { kind: 'wall' }>;

const bodyOfWall = (id: number, { a, b, angle, left, right }: WallShape): WallBody => ({
  id: String(id),
  course: { a, b, angle },
  left,
  right,
});

/**
 * Joints between the walls of each level. They are computed again after every change, because the corners of
 * a wall depend on its neighbours.
 */
const nets = new WeakMap<
  Document,
  { readonly edits: number; readonly byLevel: Map<number | null, WallNet> }
>();

function netOf(document: Document, level: number | null): WallNet {
  let known = nets.get(document);
  if (known?.edits !== document.edits) {
    const bodies = new Map<number | null, WallBody[]>();
    for (const { id, level: own, shape } of document.elements.values()) {
      if (shape.kind !== 'wall') continue;
      const levelBodies = bodies.get(own);
      if (levelBodies) levelBodies.push(bodyOfWall(id, shape));
      else bodies.set(own, [bodyOfWall(id, shape)]);
    }
    const byLevel = new Map([...bodies].map(([own, walls]) => [own, new WallNet(walls)]));
    known = { edits: document.edits, byLevel };
    nets.set(document, known);
  }
  return known.byLevel.get(level) ?? new WallNet([]);
}

/**
 * Returns the elements whose appearance changes together with an element: the wall of a door, the walls that
 * end at the same point, everything that a run or fitting is connected to, and the dimensions that measure
 * any of these.
 */
export function changedWith(document: Document, element: Element): readonly Element[] {
  const moved = [element, ...document.hostedBy(element.id)];
  const dimensions = moved.flatMap(({ id }) => document.dimensionsOf(id));
  return [...touching(document, element), ...dimensions.flatMap(({ id }) => document.elements.get(id) ?? [])];
}

function touching(document: Document, element: Element): readonly Element[] {
  const { shape, host } = element;
  if (shape.kind === 'opening') return [document.elements.get(host ?? -1) ?? []].flat();
  if (shape.kind === 'run' || shape.kind === 'fitting' || shape.kind === 'object') {
    return joinedWith(document, element);
  }
  if (shape.kind !== 'wall') return [];
  const touches = (at: Point) => distance(at, shape.a) < 0.002 || distance(at, shape.b) < 0.002;
  return [...document.elements.values()].filter(
    (other) =>
      other.shape.kind === 'wall' &&
      other.id !== element.id &&
      other.level === element.level &&
      (touches(other.shape.a) || touches(other.shape.b)),
  );
}

export function placeOf(document: Document, { host, shape }: Element): PlaceInWall | null {
  const owner = host === null ? undefined : document.elements.get(host);
  if (shape.kind !== 'opening' || owner?.shape.kind !== 'wall') return null;
  return { wall: bodyOfWall(owner.id, owner.shape), along: shape.along, width: shape.width };
}

/**
 * Returns the polygons in which a horizontal plane cuts a wall, with gaps for the openings at that height.
 * The height is measured from the wall's level.
 */
export function wallFaces(document: Document, wall: Element, height: number): readonly Ring[] {
  const { shape, id, level } = wall;
  if (shape.kind !== 'wall') return [];
  const gaps = document.hostedBy(id).flatMap(({ shape: hole }): readonly Gap[] => {
    if (hole.kind !== 'opening' || hole.sill >= height || hole.sill + hole.height <= height) return [];
    return [[hole.along - hole.width / 2, hole.along + hole.width / 2]];
  });
  return wallRings(bodyOfWall(id, shape), netOf(document, level), gaps, [shape.left + shape.right]);
}

const circle = (center: Point, radius: number): Ring =>
  Array.from({ length: 24 }, (_, step) => polar(center, radius, (step * Math.PI) / 12));

/** Returns the outline of an element in plan. It is empty for annotations. */
export function outlineOf(document: Document, element: Element): Ring {
  const { shape, id, level } = element;
  switch (shape.kind) {
    case 'wall':
      return (
        wallRings(bodyOfWall(id, shape), netOf(document, level), [], [shape.left + shape.right])[0] ?? []
      );
    case 'opening': {
      const place = placeOf(document, element);
      return place ? openingRing(place) : [];
    }
    case 'plate':
    case 'room':
      return shape.outline;
    case 'roof':
      return shape.corners;
    case 'column':
      return shape.round
        ? circle(shape.at, shape.width / 2)
        : turnedRectangle(shape.at, shape.width, shape.depth, shape.angle);
    case 'beam':
      return band([shape.a, shape.b], shape.width);
    case 'run': {
      const { a, b, width, height, isRound } = shape;
      if (!isVertical(shape)) return band([a, b], width);
      return isRound ? circle(a, width / 2) : turnedRectangle(a, width, height, 0);
    }
    case 'fitting':
      return turnedRectangle(shape.at, shape.width, shape.width, shape.angle);
    case 'stair':
      return stairOutline(shape);
    case 'railing':
      return band(shape.line, 0.05);
    case 'object':
      return turnedRectangle(shape.at, shape.size.x, shape.size.y, shape.angle);
    default:
      return [];
  }
}

/** Returns the heights of an element's underside and top above project zero. */
export function heightsOf(document: Document, element: Element): readonly [bottom: number, top: number] {
  const { shape, level } = element;
  const base = document.elevationOf(level);
  const from = (bottom: number, height: number) => [base + bottom, base + bottom + height] as const;
  switch (shape.kind) {
    case 'wall':
    case 'column':
      return from(shape.bottom, shape.height);
    case 'opening':
      return from(shape.sill, shape.height);
    case 'plate':
      return from(shape.top - shape.thickness, shape.thickness);
    case 'roof': {
      const heights = roofPlanes(shape).flatMap((plane) => plane.map(({ z }) => z));
      return [Math.min(...heights) - shape.thickness, Math.max(...heights)];
    }
    case 'room': {
      const { ROOM_UPPER_LEVEL, ROOM_UPPER_OFFSET, ROOM_LOWER_OFFSET } = element.values;
      const top = document.elevationOf(numberOf(ROOM_UPPER_LEVEL, level ?? -1));
      return [base + numberOf(ROOM_LOWER_OFFSET), top + numberOf(ROOM_UPPER_OFFSET, 2.5)];
    }
    case 'railing':
      return from(shape.bottom ?? 0, shape.height);
    case 'beam':
      return from(shape.top - shape.depth, shape.depth);
    case 'run': {
      const half = isVertical(shape) ? 0 : shape.height / 2;
      return [Math.min(shape.a.z, shape.b.z) - half, Math.max(shape.a.z, shape.b.z) + half];
    }
    case 'fitting':
      return [shape.at.z - shape.height / 2, shape.at.z + shape.height / 2];
    case 'stair':
      return from(shape.bottom, shape.height);
    case 'object':
      return from(shape.bottom, shape.size.z);
    default:
      return [base, base];
  }
}

/** Returns the bounding box of an element, or null for annotations. */
export function boxOf(document: Document, element: Element): Box | null {
  const bounds = boundsOf(outlineOf(document, element));
  if (!bounds) return null;
  const [bottom, top] = heightsOf(document, element);
  return { min: [bounds.xMin, bounds.yMin, bottom], max: [bounds.xMax, bounds.yMax, top] };
}

const surfaces: Partial<Record<Shape['kind'], string>> = {
  wall: 'White Render',
  column: 'Oak',
  beam: 'Oak',
  fitting: 'Steel',
};

/**
 * Returns the solids of an element as the 3D view shows them, with its openings cut out. The list is empty
 * for rooms and annotations.
 */
export function solidsOf(document: Document, element: Element): readonly Solid[] {
  const { shape, category } = element;
  const [bottom, top] = heightsOf(document, element);
  const prism = (outline: Ring, surface: string, from = bottom, to = top): Solid => ({
    kind: 'prism',
    surface,
    outline,
    bottom: from,
    top: to,
  });
  switch (shape.kind) {
    case 'wall':
      return wallSolids(document, element, shape, prism);
    case 'opening': {
      const place = placeOf(document, element);
      return place ? openingFilling(place, category === 'OST_Doors', bottom, top) : [];
    }
    case 'plate': {
      const { outline, holes } = shape;
      return [{ ...prism(outline, 'Concrete'), kind: 'prism', outline, holes, bottom, top }];
    }
    case 'roof':
      return roofPlanes(shape).map((corners) => ({
        kind: 'plate',
        surface: 'Clay Tiles',
        corners,
        thickness: shape.thickness,
      }));
    case 'stair':
      return stairSolids(shape, bottom);
    case 'railing':
      return [
        prism(band(shape.line, 0.05), 'Steel', top - 0.05),
        prism(band(shape.line, 0.015), 'Glass', bottom + 0.05, top - 0.05),
      ];
    case 'object': {
      const { x, y, z } = shape.size;
      const part = document.typeOf(element)?.family ?? '';
      return furnitureOf(part, x, y, z).map((solid) => {
        if (solid.kind === 'plate') return solid;
        const outline = solid.outline.map((at) => plus(shape.at, turned(at, shape.angle)));
        return { ...solid, outline, bottom: solid.bottom + bottom, top: solid.top + bottom };
      });
    }
    case 'run':
      return [slopingSolid(shape, 'Steel') ?? prism(outlineOf(document, element), 'Steel')];
    case 'column':
    case 'beam':
    case 'fitting':
      return [prism(outlineOf(document, element), surfaces[shape.kind] ?? 'White')];
    default:
      return [];
  }
}

/**
 * Returns the solids of a wall: one for each part between two openings, and those below and above each
 * opening.
 */
function wallSolids(
  document: Document,
  wall: Element,
  shape: WallShape,
  prism: (outline: Ring, surface: string, from?: number, to?: number) => Solid,
): readonly Solid[] {
  const [bottom, top] = heightsOf(document, wall);
  const body = bodyOfWall(wall.id, shape);
  const all = courseLength(body.course);
  const holes = document
    .hostedBy(wall.id)
    .flatMap(({ shape: hole }) => (hole.kind === 'opening' ? [hole] : []));
  const gaps = holes.map(({ along, width }): Gap => [along - width / 2, along + width / 2]);
  const surface = surfaces.wall ?? '';
  const whole = wallRings(body, netOf(document, wall.level), gaps, [shape.left + shape.right]);
  return [
    ...whole.map((ring) => prism(ring, surface)),
    ...holes.flatMap(({ along, width, sill, height }) => {
      const ring = openingRing({ wall: body, along: Math.min(all, along), width });
      const low = bottom + sill;
      const high = bottom + sill + height;
      return [
        ...(low > bottom + 0.001 ? [prism(ring, surface, bottom, low)] : []),
        ...(high < top - 0.001 ? [prism(ring, surface, high, top)] : []),
      ];
    }),
  ];
}

/** Returns the point at a distance along a wall and to its left. */
export const pointInWall = ({ wall }: PlaceInWall, along: number, left: number): Point =>
  alongCourse(wall.course, along, left).at;
