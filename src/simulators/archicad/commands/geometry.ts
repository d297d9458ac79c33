import { besideCourse, type Course, courseLength, crossings } from '../../geometry/curves';
import { type Cut, cutsOf, halvesOf, partOf, withEdgeMoved } from '../../geometry/cutting';
import { contains, distance, minus, type Point, plus, unit } from '../../geometry/points';
import { type Archicad, REFUSED, Refusal } from '../Archicad';
import type { Element } from '../Project';
import { scaled, type Transform, transformed } from '../transform';
import {
  type Fields,
  guidOf,
  newGuid,
  numberOf,
  pointOf,
  recordOf,
  recordsOf,
  reference,
  ringOf,
} from '../values';
import { type Commands, carryOut, changeable, each, elementOf, required } from './command';
import { copy } from './transforms';

/** Returns the line or arc along which an element runs, or null if it has none. */
function courseOf({ type, details }: Element): Course | null {
  if (type === 'Wall' || type === 'Line' || type === 'Beam') {
    const a = pointOf(details.begCoordinate);
    const b = pointOf(details.endCoordinate);
    return a && b ? { a, b, angle: numberOf(details.arcAngle) } : null;
  }
  const center = type === 'Arc' || type === 'Circle' ? pointOf(details.origin) : null;
  if (!center) return null;
  const radius = numberOf(details.radius);
  const isWhole = type === 'Circle' || details.isWhole === true;
  const from = isWhole ? 0 : numberOf(details.begAngle);
  const full = 2 * Math.PI;
  const turn = isWhole ? full - 1e-6 : (((numberOf(details.endAngle) - from) % full) + full) % full;
  const at = (angle: number): Point => plus(center, { x: Math.cos(angle), y: Math.sin(angle) }, radius);
  return { a: at(from), b: at(from + turn), angle: turn };
}

/** Returns the details of an element after it was placed along another line or arc. */
function along({ type, details }: Element, course: Course): Fields {
  if (type !== 'Arc' && type !== 'Circle') {
    const angle = type === 'Line' ? {} : { arcAngle: course.angle };
    return { ...details, begCoordinate: course.a, endCoordinate: course.b, ...angle };
  }
  const center = pointOf(details.origin) ?? { x: 0, y: 0 };
  const angleOf = ({ x, y }: Point) => Math.atan2(y - center.y, x - center.x);
  return { ...details, begAngle: angleOf(course.a), endAngle: angleOf(course.b), isWhole: false };
}

const cutOf = (value: unknown): Cut => {
  const { begCoordinate, endCoordinate } = recordOf(value);
  return {
    a: required(pointOf(begCoordinate), 'begCoordinate'),
    b: required(pointOf(endCoordinate), 'endCoordinate'),
  };
};

/** Splits an element. The first piece keeps the GUID, and the other pieces are new elements. */
function split(archicad: Archicad, element: Element, cut: Cut): readonly Element[] {
  const { project } = archicad;
  const pieces = piecesOf(element, cut);
  if (pieces.length < 2) throw new Refusal(REFUSED, 'The split line does not cross the element');
  const openings = project.openingsOf(element.guid);
  let from = 0;
  return pieces.map(({ type, details }, index) => {
    const made = project.put({ ...element, type, details, guid: index === 0 ? element.guid : newGuid() });
    const course = courseOf(made);
    const to = from + (course ? courseLength(course) : 0);
    for (const opening of index === 0 ? [] : openings) {
      const middle = numberOf(opening.details.centerOffset);
      if (middle < from || middle >= to) continue;
      const ownerElementId = { guid: made.guid };
      project.put({
        ...opening,
        details: { ...opening.details, ownerElementId, centerOffset: middle - from },
      });
    }
    from = to;
    return made;
  });
}

function piecesOf(element: Element, cut: Cut): readonly Pick<Element, 'type' | 'details'>[] {
  const { type, details } = element;
  const course = courseOf(element);
  if (course) {
    const stops = [0, ...cutsOf(course, cut), courseLength(course)];
    return stops.slice(1).map((to, index) => ({
      type: type === 'Circle' ? 'Arc' : type,
      details: along(element, partOf(course, stops[index] ?? 0, to)),
    }));
  }
  if (type === 'PolyLine') {
    const points = ringOf(details.coordinates);
    const lines: Point[][] = [[]];
    points.forEach((a, index) => {
      lines.at(-1)?.push(a);
      const b = points[index + 1];
      for (const at of b ? cutsOf({ a, b, angle: 0 }, cut) : []) {
        const point = plus(a, unit(minus(b ?? a, a)), at);
        lines.at(-1)?.push(point);
        lines.push([point]);
      }
    });
    return lines.map((coordinates) => ({ type, details: { ...details, coordinates, arcs: [] } }));
  }
  const name = type === 'Hatch' ? 'coordinates' : 'polygonOutline';
  const halves = details[name] === undefined ? null : halvesOf(ringOf(details[name]), cut);
  const arcs = type === 'Hatch' ? 'arcs' : 'polygonArcs';
  return (halves ?? []).map((half) => ({ type, details: { ...details, [name]: half, [arcs]: [] } }));
}

/** Returns the two elements of a pair, and the point at which their extended lines cross. */
function corner(archicad: Archicad, pair: Fields) {
  const element1 = changeable(archicad, pair.elementId1);
  const element2 = changeable(archicad, pair.elementId2);
  const course1 = courseOf(element1);
  const course2 = courseOf(element2);
  if (!course1 || !course2) throw new Refusal(REFUSED, 'Only elements that run along a line can be joined');
  const [at] = crossings(besideCourse(course1, 0), besideCourse(course2, 0));
  if (!at) throw new Refusal(REFUSED, 'The elements don’t meet anywhere');
  return { element1, element2, course1, course2, at };
}

/** Moves the end of a course that is closer to `at` to the point `to`. */
const reaching = (course: Course, at: Point, to = at): Course =>
  distance(course.a, at) < distance(course.b, at) ? { ...course, a: to } : { ...course, b: to };

const farEnd = ({ a, b }: Course, at: Point): Point => (distance(a, at) < distance(b, at) ? b : a);

/** Shortens both elements of a corner and connects them with a new element. */
function bridge(
  archicad: Archicad,
  pair: Fields,
  back: (half: number) => readonly [number, number],
  isRound: boolean,
): Fields {
  const { element1, element2, course1, course2, at } = corner(archicad, pair);
  const ways = [unit(minus(farEnd(course1, at), at)), unit(minus(farEnd(course2, at), at))] as const;
  const between = Math.acos(Math.max(-1, Math.min(1, ways[0].x * ways[1].x + ways[0].y * ways[1].y)));
  const [from, to] = back(between / 2);
  const start = plus(at, ways[0], from);
  const end = plus(at, ways[1], to);
  if (from > distance(farEnd(course1, at), at) || to > distance(farEnd(course2, at), at)) {
    throw new Refusal(REFUSED, 'The elements are too short for that');
  }
  const { project } = archicad;
  project.put({ ...element1, details: along(element1, reaching(course1, at, start)) });
  project.put({ ...element2, details: along(element2, reaching(course2, at, end)) });
  const turnsLeft = ways[0].x * ways[1].y - ways[0].y * ways[1].x < 0;
  const angle = isRound ? (Math.PI - between) * (turnsLeft ? 1 : -1) : 0;
  return reference(connect(archicad, element1, { a: start, b: end, angle }).guid);
}

/**
 * Creates a copy of an element along the given course. A curved connection between lines is an element of the
 * type Arc, because a Line is always straight.
 */
function connect({ project }: Archicad, like: Element, course: Course): Element {
  const made = { ...like, guid: newGuid() };
  if (like.type !== 'Line' || course.angle === 0)
    return project.put({ ...made, details: along(like, course) });
  const forward = course.angle > 0 ? course : { a: course.b, b: course.a, angle: -course.angle };
  const carrier = besideCourse(forward, 0);
  const origin = carrier.kind === 'circle' ? carrier.center : forward.a;
  const details = {
    ...like.details,
    origin,
    radius: distance(origin, forward.a),
    ratio: 1,
    angle: 0,
    reflected: false,
  };
  return project.put({ ...made, type: 'Arc', details: along({ ...like, type: 'Arc', details }, forward) });
}

/** Commands that change the shape of elements. */
export const geometryEdits: Commands = {
  SplitElements: (archicad, { elements, splitLine }) => {
    const cut = cutOf(splitLine);
    return {
      piecesOfElements: each(elements, (entry) => ({
        elements: split(archicad, changeable(archicad, entry), cut).map(({ guid }) => reference(guid)),
      })),
    };
  },
  AdjustElements: (archicad, { elements, targetLine, targetElementId }) => {
    const cut = targetLine === undefined ? null : cutOf(targetLine);
    const target = cut ? { ...cut, angle: 0 } : courseOf(elementOf(archicad, targetElementId));
    return carryOut(elements, (entry) => {
      const element = changeable(archicad, entry);
      const course = courseOf(element);
      const found = course && target ? crossings(besideCourse(course, 0), besideCourse(target, 0)) : [];
      const [at] = found;
      if (!course || !at) throw new Refusal(REFUSED, 'The element can’t reach that line');
      archicad.project.put({ ...element, details: along(element, reaching(course, at)) });
    });
  },
  IntersectElements: (archicad, { elementPairs }) =>
    carryOut(elementPairs, (pair) => {
      const { element1, element2, course1, course2, at } = corner(archicad, pair);
      archicad.project.put({ ...element1, details: along(element1, reaching(course1, at)) });
      archicad.project.put({ ...element2, details: along(element2, reaching(course2, at)) });
    }),
  FilletElements: (archicad, { elementPairs }) => ({
    connectingElements: each(elementPairs, (pair) => {
      const radius = numberOf(pair.radius);
      if (radius <= 0) throw new Refusal(REFUSED, 'The radius must be above zero');
      return bridge(archicad, pair, (half) => [radius / Math.tan(half), radius / Math.tan(half)], true);
    }),
  }),
  ChamferElements: (archicad, { elementPairs }) => ({
    connectingElements: each(elementPairs, (pair) => {
      const first = numberOf(pair.distance1);
      if (first <= 0) throw new Refusal(REFUSED, 'The distance must be above zero');
      return bridge(archicad, pair, () => [first, numberOf(pair.distance2, first)], false);
    }),
  }),
  OffsetEdges: (archicad, { edgesToOffset }) =>
    carryOut(edgesToOffset, ({ elementId, contourIndex, edgeIndex, offset }) => {
      const element = changeable(archicad, { elementId });
      const { details } = element;
      const name = element.type === 'Hatch' || element.type === 'PolyLine' ? 'coordinates' : 'polygonOutline';
      const hole = numberOf(contourIndex) - 1;
      const holes = recordsOf(details.holes);
      const ring = ringOf(hole < 0 ? details[name] : holes[hole]?.polygonOutline);
      const moved = ring.length > 2 ? withEdgeMoved(ring, numberOf(edgeIndex), numberOf(offset)) : null;
      if (!moved) throw new Refusal(REFUSED, 'The edge can’t be moved there');
      const changed =
        hole < 0
          ? { [name]: moved }
          : {
              holes: holes.map((other, index) =>
                index === hole ? { ...other, polygonOutline: moved } : other,
              ),
            };
      archicad.project.put({ ...element, details: { ...details, ...changed } });
    }),
  StretchElements: (archicad, { elements, polygon, vector }) => {
    const area = ringOf(polygon);
    const by = required(pointOf(vector), 'vector');
    const at = (point: Point) => (contains(area, point) ? plus(point, by) : point);
    const stretch: Transform = { at, turn: 0, isMirrored: false, scale: 1, lift: 0 };
    return carryOut(elements, (entry) => {
      const element = changeable(archicad, entry);
      archicad.project.put({ ...element, details: transformed(element.details, stretch) });
    });
  },
  ResizeElements: (archicad, { elements, origin, ratio, copy: asCopy }) => {
    const factor = numberOf(ratio);
    if (factor <= 0) throw new Refusal(REFUSED, 'The ratio must be above zero');
    const transform = scaled(required(pointOf(origin), 'origin'), factor);
    return {
      resizedElements: each(elements, (entry) => {
        const element = changeable(archicad, entry);
        if (asCopy === true) return reference(copy(archicad, element, transform).guid);
        archicad.project.put({ ...element, details: transformed(element.details, transform) });
        return reference(guidOf(entry) ?? element.guid);
      }),
    };
  },
};
