import { alongCourse } from '../../geometry/curves';
import {
  boundsOf,
  contains,
  distance,
  leftOf,
  minus,
  type Point,
  plus,
  type Rectangle,
  type Ring,
  signedArea,
  unit,
} from '../../geometry/points';
import type { Element, Project } from '../Project';
import { bodyOf, placeOf } from '../shape/shapes';
import { wallBody } from '../shape/walls';
import { type Fields, numberOf, reference, ringOf } from '../values';
import { type Commands, each, elementOf } from './command';

const TOUCHING = 0.002;
/** Distance in metres between the points at which the edges of rooms are checked. */
const STEP = 0.25;
const WALL_REACH = 0.8;

interface Shape {
  readonly guid: string;
  readonly outline: Ring;
  readonly bounds: Rectangle;
}

/** Outlines of the walls and rooms of a project. Each story is computed only once for a whole command. */
class Stories {
  private readonly shapes = new Map<string, readonly Shape[]>();

  constructor(readonly project: Project) {}

  of(type: 'Wall' | 'Zone', { floorIndex, database }: Element): readonly Shape[] {
    const key = `${type} ${floorIndex} ${database}`;
    const known = this.shapes.get(key);
    if (known) return known;
    const shapes = this.project.elementsIn(database).flatMap((element): readonly Shape[] => {
      if (element.type !== type || element.floorIndex !== floorIndex) return [];
      const outline = bodyOf(this.project, element)?.outline ?? [];
      const bounds = boundsOf(outline);
      return bounds ? [{ guid: element.guid, outline, bounds }] : [];
    });
    this.shapes.set(key, shapes);
    return shapes;
  }

  at(type: 'Wall' | 'Zone', element: Element, place: Point): string | undefined {
    const { x, y } = place;
    return this.of(type, element).find(
      ({ outline, bounds }) =>
        x >= bounds.xMin &&
        x <= bounds.xMax &&
        y >= bounds.yMin &&
        y <= bounds.yMax &&
        contains(outline, place),
    )?.guid;
  }
}

function wallJoints(stories: Stories, wall: Element): Fields {
  const own = wallBody(wall);
  const joinedAt = (at: Point | undefined) =>
    stories.of('Wall', wall).flatMap(({ guid, bounds }) => {
      const isNear =
        at &&
        at.x > bounds.xMin - 1 &&
        at.x < bounds.xMax + 1 &&
        at.y > bounds.yMin - 1 &&
        at.y < bounds.yMax + 1;
      const other = isNear && guid !== wall.guid ? stories.project.elements.get(guid) : undefined;
      const course = other && wallBody(other)?.course;
      if (!at || !course) return [];
      const connectedWithBeginPoint = distance(course.a, at) < TOUCHING;
      return connectedWithBeginPoint || distance(course.b, at) < TOUCHING
        ? [{ ...reference(guid), connectedWithBeginPoint }]
        : [];
    });
  return {
    connectedToBeginPoint: joinedAt(own?.course.a),
    connectedToEndPoint: joinedAt(own?.course.b),
  };
}

/**
 * Returns the rooms next to a door or window: `fromRoom` is on the left side of its wall and `toRoom` on the
 * right.
 */
function roomsOf(stories: Stories, opening: Element): Fields {
  const place = placeOf(stories.project, opening);
  if (!place) return {};
  const { at, way } = alongCourse(place.wall.course, place.along);
  const beside = (by: number) => {
    const guid = stories.at('Zone', opening, plus(at, leftOf(way), by));
    return guid === undefined ? undefined : { guid };
  };
  return { fromRoom: beside(place.wall.left + 0.1), toRoom: beside(-place.wall.right - 0.1) };
}

/**
 * Returns the boundaries of a room. There is one for each wall and neighbouring room, even if the outline
 * follows the same wall several times.
 */
function boundariesOf(stories: Stories, zone: Element): readonly Fields[] {
  const given = ringOf(zone.details.polygonOutline);
  const outline = signedArea(given) > 0 ? given : given.toReversed();
  const height = numberOf(zone.details.height, 2.5);
  return outline.flatMap((from, index) => {
    const edge = minus(outline[(index + 1) % outline.length] ?? from, from);
    const way = unit(edge);
    const outward = leftOf({ x: -way.x, y: -way.y });
    const size = Math.hypot(edge.x, edge.y);
    const steps = Math.max(1, Math.round(size / STEP));
    const pieces = new Map<string, number>();
    for (let step = 0; step < steps; step += 1) {
      const at = plus(from, way, ((step + 0.5) * size) / steps);
      const wall = stories.at('Wall', zone, plus(at, outward, 0.05));
      if (!wall) continue;
      const behind = [0.25, 0.5, WALL_REACH].map((by) => stories.at('Zone', zone, plus(at, outward, by)));
      const key = `${wall} ${behind.find((other) => other && other !== zone.guid) ?? ''}`;
      pieces.set(key, (pieces.get(key) ?? 0) + (size / steps) * height);
    }
    return [...pieces].map(([key, area]) => {
      const [guid, neighbour] = key.split(' ');
      return {
        connectedElementId: { guid },
        area,
        isExternal: !neighbour,
        ...(neighbour && { neighbouringZoneElementId: { guid: neighbour } }),
      };
    });
  });
}

function relationsOf(stories: Stories, element: Element): Fields {
  if (element.type === 'Wall') return { wallRelations: wallJoints(stories, element) };
  if (element.type === 'Door' || element.type === 'Window') {
    return { openingRelations: roomsOf(stories, element) };
  }
  return {};
}

/** Commands that return how elements are connected to their neighbours. */
export const neighbourReads: Commands = {
  GetRelationsOfElements: (archicad, { elements }) => {
    const stories = new Stories(archicad.project);
    const read = (entry: Fields) => relationsOf(stories, elementOf(archicad, entry));
    return { relationsOfElements: each(elements, read) };
  },
  GetZoneBoundaries: (archicad, { zones }) => {
    const stories = new Stories(archicad.project);
    const read = (entry: Fields) => ({ boundaries: boundariesOf(stories, elementOf(archicad, entry)) });
    return { zoneBoundaries: each(zones, read) };
  },
  GetIFCPropertiesOfElements: (archicad, { elements }) => ({
    ifcPropertiesOfElements: each(elements, (entry) => {
      const { type, details } = elementOf(archicad, entry);
      const isExternal = details.referenceLineLocation === 'Outside';
      const external = { name: 'IsExternal', value: isExternal ? 'TRUE' : 'FALSE', valueType: 'IfcBoolean' };
      const height = {
        name: 'Height',
        value: String(numberOf(details.height)),
        valueType: 'IfcLengthMeasure',
      };
      return {
        properties: [
          ...(type === 'Wall' ? [{ propertySetName: 'Pset_WallCommon', ...external }] : []),
          ...(details.height === undefined ? [] : [{ propertySetName: 'BaseQuantities', ...height }]),
        ],
      };
    }),
  }),
};
