import { alongCourse, arcSteps, withArcs } from '../../geometry/curves';
import {
  band,
  boundsOf,
  dot,
  leftOf,
  minus,
  type Point,
  plus,
  polar,
  type Ring,
  rectangle,
  turned,
  turnedRectangle,
  unit,
} from '../../geometry/points';
import { type Gap, openingRing, type PlaceInWall, WallNet, wallRings } from '../../geometry/walls';
import { offsetOf } from '../details';
import { type Element, levelOf, type Project } from '../Project';
import { arcsOf, type Fields, guidOf, numberOf, pointOf, recordOf, recordsOf, ringOf } from '../values';
import { skinsOf, wallBody } from './walls';

/** Height above the floor at which the plan cuts the building, in metres. */
const CUT_HEIGHT = 1.1;

/** A vertical body between two heights above project zero. */
export interface Body {
  readonly outline: Ring;
  readonly holes: readonly Ring[];
  readonly bottom: number;
  readonly top: number;
}

export interface Box {
  readonly xMin: number;
  readonly yMin: number;
  readonly zMin: number;
  readonly xMax: number;
  readonly yMax: number;
  readonly zMax: number;
}

const nets = new WeakMap<Project, { readonly revision: number; readonly byStory: Map<number, WallNet> }>();

/**
 * Returns the joints between the walls of a story. They are computed again after every change, because the
 * corners of a wall depend on its neighbours.
 */
function wallNet(project: Project, floorIndex: number): WallNet {
  let known = nets.get(project);
  if (known?.revision !== project.revision) {
    known = { revision: project.revision, byStory: new Map() };
    const walls = [...project.elements.values()].filter(({ type }) => type === 'Wall');
    for (const { index } of project.stories) {
      const here = walls.filter((wall) => wall.floorIndex === index).flatMap((wall) => wallBody(wall) ?? []);
      known.byStory.set(index, new WallNet(here));
    }
    nets.set(project, known);
  }
  return known.byStory.get(floorIndex) ?? new WallNet([]);
}

export const outlineOf = (details: Fields): Ring =>
  withArcs(
    ringOf(details.polygonOutline ?? details.polygonCoordinates ?? details.coordinates),
    arcsOf(details.polygonArcs ?? details.arcs),
  );

export const holesOf = (details: Fields): readonly Ring[] =>
  recordsOf(details.holes)
    .map(outlineOf)
    .filter((ring) => ring.length > 2);

/** Returns the bounding box of a morph, whose origin is stored above project zero. */
function morphBody({ origin, body }: Fields, level: number): Body | null {
  const corners = recordsOf(recordOf(body).vertices);
  const bounds = boundsOf(corners.flatMap((corner) => pointOf(corner) ?? []));
  const at = pointOf(origin);
  if (!bounds || !at) return null;
  const heights = corners.map(({ z }) => numberOf(z));
  const from = numberOf(recordOf(origin).z, level);
  return {
    outline: rectangle(bounds.xMin, bounds.yMin, bounds.xMax, bounds.yMax).map((corner) => plus(at, corner)),
    holes: [],
    bottom: from + Math.min(...heights),
    top: from + Math.max(...heights),
  };
}

export interface Place extends PlaceInWall {
  readonly owner: Element;
}

export function placeOf(project: Project, { details }: Element): Place | null {
  const owner = project.elements.get(guidOf(details.ownerElementId) ?? '');
  const wall = owner && wallBody(owner);
  return wall
    ? { wall, owner, along: numberOf(details.centerOffset), width: numberOf(details.width, 1) }
    : null;
}

const openingTypes = new Set(['Door', 'Window']);

/** Returns the gaps that doors and windows leave in a wall at the height of the plan's cut. */
function gapsOf(project: Project, wall: Element): readonly Gap[] {
  return project
    .dependentsOf(wall.guid)
    .filter(({ type, details }) => {
      const sill = numberOf(details.sillHeight);
      return openingTypes.has(type) && sill < CUT_HEIGHT && sill + numberOf(details.height) > CUT_HEIGHT;
    })
    .map(({ details }): Gap => {
      const middle = numberOf(details.centerOffset);
      const half = numberOf(details.width) / 2;
      return [middle - half, middle + half];
    });
}

function attributeOf(project: Project, type: 'Composite' | 'Profile', id: unknown): Fields | null {
  const guid = guidOf(id);
  return project.attributes.get(type)?.find((attribute) => attribute.guid === guid)?.fields ?? null;
}

/** Returns the body of an element as the 3D view shows it, or null for 2D elements. */
export function bodyOf(project: Project, element: Element): Body | null {
  const { type, details, floorIndex } = element;
  const level = levelOf(project, floorIndex);
  const offset = offsetOf(element);
  const upright = (
    outline: Ring,
    bottom: number,
    height: number,
    holes: readonly Ring[] = [],
  ): Body | null =>
    outline.length < 3 ? null : { outline, holes, bottom: level + bottom, top: level + bottom + height };
  switch (type) {
    case 'Wall': {
      const wall = wallBody(element);
      const height = numberOf(details.height, 2.7);
      if (!wall) return upright(outlineOf(details), offset, height);
      const [outline = []] = wallRings(wall, wallNet(project, floorIndex), [], [wall.left + wall.right]);
      return upright(outline, offset, height);
    }
    case 'Door':
    case 'Window': {
      const place = placeOf(project, element);
      if (!place) return null;
      const outline = openingRing(place);
      return upright(outline, numberOf(details.sillHeight), numberOf(details.height, 2.1));
    }
    case 'Slab': {
      const thickness = numberOf(details.thickness, 0.2);
      return upright(outlineOf(details), offset - thickness, thickness, holesOf(details));
    }
    case 'Roof': {
      const rise = roofRise(details);
      return upright(outlineOf(details), offset, rise + numberOf(details.thickness, 0.2), holesOf(details));
    }
    case 'Mesh':
      return upright(outlineOf(details), offset - 0.3, 0.3, holesOf(details));
    case 'Zone':
      return upright(outlineOf(details), offset, numberOf(details.height, 2.5), holesOf(details));
    case 'Column':
      return upright(columnRing(details), offset, numberOf(details.height, 2.7));
    case 'Beam': {
      const a = pointOf(details.begCoordinate);
      const b = pointOf(details.endCoordinate);
      const section = attributeOf(project, 'Profile', details.profileId) ?? details;
      const height = numberOf(section.height, 0.3);
      const half = numberOf(section.width, 0.2) / 2;
      if (!a || !b) return null;
      const course = { a, b, angle: numberOf(details.arcAngle) };
      const side = (left: number) => [alongCourse(course, 0, left).at, ...arcSteps(course, left)];
      return upright([...side(half), ...side(-half).toReversed()], offset, height);
    }
    case 'Object':
    case 'Lamp': {
      const { z } = recordOf(details.dimensions);
      return upright(objectRing(details), numberOf(recordOf(details.origin).z), numberOf(z, 1));
    }
    case 'Stair':
      return upright(
        band(ringOf(details.baseLinePoints), numberOf(details.flightWidth, 1)),
        offset,
        numberOf(details.totalHeight, 2.9),
      );
    case 'CurtainWall':
      return upright(band(ringOf(details.referenceLine), 0.1), offset, numberOf(details.height, 2.7));
    case 'Morph':
      return morphBody(details, level);
    case 'Shell': {
      const from = pointOf(details.begCoordinate);
      const way = pointOf(details.extrusionVector);
      if (!from || !way) return null;
      const ends = ringOf(recordOf(details.profile).coordinates).map(({ x }) => Math.abs(x));
      const span = 2 * Math.max(0.5, ...ends);
      return upright(band([from, plus(from, way)], span), offset, span / 2);
    }
    case 'Railing':
      return upright(band(ringOf(details.referenceLine), 0.05), offset, numberOf(details.height, 1));
    default:
      return null;
  }
}

/** Returns the outline of a library part. Its insertion point is the first corner. */
export function objectRing(details: Fields): Ring {
  const { x, y } = recordOf(details.dimensions);
  const width = numberOf(x, 1) * (details.reflected === true ? -1 : 1);
  const origin = pointOf(details.origin) ?? { x: 0, y: 0 };
  return rectangle(0, 0, width, numberOf(y, 1)).map((at) =>
    plus(origin, turned(at, numberOf(details.angle))),
  );
}

function columnRing(details: Fields): Ring {
  const origin = pointOf(details.origin) ?? { x: 0, y: 0 };
  const width = numberOf(details.width, 0.3);
  if (details.circleBased !== true) {
    return turnedRectangle(
      origin,
      width,
      numberOf(details.depth, width),
      numberOf(details.axisRotationAngle),
    );
  }
  return Array.from({ length: 32 }, (_, index) => polar(origin, width / 2, (index * Math.PI) / 16));
}

/** Returns the height between the pivot line of a roof plane and its highest corner. */
function roofRise(details: Fields): number {
  const outline = ringOf(details.polygonOutline);
  return Math.max(0, ...outline.map((at) => roofHeight(details, at)));
}

/** Returns the height of a roof plane at a point, measured from its pivot line. */
export function roofHeight(details: Fields, at: Point): number {
  const { begCoordinate, endCoordinate } = recordOf(details.pivotLine);
  const a = pointOf(begCoordinate);
  const b = pointOf(endCoordinate);
  if (!a || !b) return 0;
  return Math.abs(dot(minus(at, a), leftOf(unit(minus(b, a))))) * Math.tan(numberOf(details.slantAngle));
}

/**
 * Returns the polygons that the plan shows for an element, in the form in which Archicad's API returns them.
 */
export function planRings(project: Project, element: Element): readonly Ring[] {
  const { type, details, floorIndex } = element;
  if (type === 'Wall') {
    const wall = wallBody(element);
    if (!wall) return [outlineOf(details)];
    const skins = skinsOf(wall, attributeOf(project, 'Composite', details.compositeId), details);
    return wallRings(wall, wallNet(project, floorIndex), gapsOf(project, element), skins);
  }
  const body = bodyOf(project, element);
  return body ? [body.outline, ...body.holes] : [];
}

/** Returns the bounding box of an element, or null for 2D elements. */
export function boxOf(project: Project, element: Element): Box | null {
  const body = bodyOf(project, element);
  const bounds = body && boundsOf(body.outline);
  return bounds && { ...bounds, zMin: body.bottom, zMax: body.top };
}
