import { alongCourse } from '../../geometry/curves';
import { contains, distance, leftOf, minus, type Point, plus, signedArea, unit } from '../../geometry/points';
import type { Archicad } from '../Archicad';
import type { Element, Project } from '../Project';
import { bodyOf, placeOf } from '../shape/shapes';
import { wallBody } from '../shape/walls';
import { type Fields, numberOf, reference, ringOf } from '../values';
import { type Commands, each, elementOf } from './command';

const TOUCHING = 0.002;
/** How finely the edges of rooms are looked at. */
const STEP = 0.25;
const WALL_REACH = 0.8;

const sameStory = (project: Project, element: Element, type: string): readonly Element[] =>
  project
    .elementsIn(element.database)
    .filter((other) => other.type === type && other.floorIndex === element.floorIndex);

const within =
  (project: Project, at: Point) =>
  (element: Element): boolean =>
    contains(bodyOf(project, element)?.outline ?? [], at);

const room = (project: Project, element: Element, at: Point): Element | undefined =>
  sameStory(project, element, 'Zone').find(within(project, at));

function wallJoints(project: Project, wall: Element): Fields {
  const own = wallBody(wall);
  const others = sameStory(project, wall, 'Wall').filter(({ guid }) => guid !== wall.guid);
  const joinedAt = (at: Point | undefined) =>
    others.flatMap((other) => {
      const course = wallBody(other)?.course;
      if (!at || !course) return [];
      const connectedWithBeginPoint = distance(course.a, at) < TOUCHING;
      return connectedWithBeginPoint || distance(course.b, at) < TOUCHING
        ? [{ ...reference(other.guid), connectedWithBeginPoint }]
        : [];
    });
  return {
    connectedToBeginPoint: joinedAt(own?.course.a),
    connectedToEndPoint: joinedAt(own?.course.b),
  };
}

/** A door leads from the room on the left of its wall to that on the right. */
function roomsOf(project: Project, opening: Element): Fields {
  const place = placeOf(project, opening);
  if (!place) return {};
  const { at, way } = alongCourse(place.wall.course, place.along);
  const beside = (by: number) => {
    const found = room(project, opening, plus(at, leftOf(way), by));
    return found ? { guid: found.guid } : undefined;
  };
  return { fromRoom: beside(place.wall.left + 0.1), toRoom: beside(-place.wall.right - 0.1) };
}

/** A piece for each wall and each room behind it, however often the edge comes back to it. */
function boundariesOf(project: Project, zone: Element): readonly Fields[] {
  const given = ringOf(zone.details.polygonOutline);
  const outline = signedArea(given) > 0 ? given : given.toReversed();
  const height = numberOf(zone.details.height, 2.5);
  const walls = sameStory(project, zone, 'Wall');
  return outline.flatMap((from, index) => {
    const edge = minus(outline[(index + 1) % outline.length] ?? from, from);
    const way = unit(edge);
    const outward = leftOf({ x: -way.x, y: -way.y });
    const size = Math.hypot(edge.x, edge.y);
    const steps = Math.max(1, Math.round(size / STEP));
    const pieces = new Map<string, number>();
    for (let step = 0; step < steps; step += 1) {
      const at = plus(from, way, ((step + 0.5) * size) / steps);
      const wall = walls.find(within(project, plus(at, outward, 0.05)));
      if (!wall) continue;
      const behind = [0.25, 0.5, WALL_REACH].map((by) => room(project, zone, plus(at, outward, by)));
      const key = `${wall.guid} ${behind.find((other) => other && other !== zone)?.guid ?? ''}`;
      pieces.set(key, (pieces.get(key) ?? 0) + (size / steps) * height);
    }
    return [...pieces].map(([key, area]) => {
      const [guid, neighbour] = key.split(' ');
      return {
        ...{ connectedElementId: { guid }, area, isExternal: !neighbour },
        ...(neighbour && { neighbouringZoneElementId: { guid: neighbour } }),
      };
    });
  });
}

function relationsOf({ project }: Archicad, element: Element): Fields {
  if (element.type === 'Wall') return { wallRelations: wallJoints(project, element) };
  if (element.type === 'Door' || element.type === 'Window') {
    return { openingRelations: roomsOf(project, element) };
  }
  return {};
}

/** What lies beside what in the building. */
export const neighbourReads: Commands = {
  GetRelationsOfElements: (archicad, { elements }) => ({
    relationsOfElements: each(elements, (entry) => relationsOf(archicad, elementOf(archicad, entry))),
  }),
  GetZoneBoundaries: (archicad, { zones }) => ({
    zoneBoundaries: each(zones, (entry) => ({
      boundaries: boundariesOf(archicad.project, elementOf(archicad, entry)),
    })),
  }),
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
