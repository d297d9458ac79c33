import { roundTo } from '../../shared/geometry/roundTo';
import { alongCourse, courseLength } from '../geometry/curves';
import {
  distance,
  dot,
  leftOf,
  middle,
  minus,
  type Point,
  plus,
  polar,
  type Ring,
  signedArea,
  turned,
} from '../geometry/points';
import type { Corner } from '../geometry/solids';
import { strokesOf } from '../house/symbols';
import type { Document } from './Document';
import { measuredPoints } from './dimensions';
import { type CategoryId, categories, type Element, type Shape } from './elements';
import { connectorsOf, isRunCategory, isTaken, isVertical, services } from './mep';
import { boxOf, heightsOf, outlineOf, placeOf, pointInWall, wallFaces } from './shapes';
import { climbOf, footprintOf, landingsOf, risersOf } from './stairs';

type Fields = Readonly<Record<string, unknown>>;

/** A plan to read: the elements of a level, as one of its views shows them. */
export interface PlanView {
  readonly level: Element;
  /** Null if the level has no view of this kind. */
  readonly view: Element | null;
  readonly kind: 'floor' | 'ceiling';
  /** Height of the cut plane above project zero. */
  readonly cut: number;
}

const round = (value: number): number => roundTo(value, 5);
const xy = ({ x, y }: Point) => [round(x), round(y)];
const xyz = ({ x, y, z }: Corner) => [round(x), round(y), round(z)];
const line = (ring: Ring) => ring.map(xy);
const loop = (ring: Ring) => line([...ring, ...ring.slice(0, 1)]);

const recordKinds: Partial<Record<Shape['kind'], string>> = {
  plate: 'floor',
  run: 'mep',
  object: 'instance',
  lines: 'line',
};

/** Kinds of records for categories that can't be distinguished by their shape. */
const kindOfCategory: Partial<Record<CategoryId, string>> = {
  OST_Ceilings: 'ceiling',
  OST_MEPSpaces: 'space',
};

/**
 * Whether an element is visible on a level. This includes stairs that end there, and walls and columns from
 * below that its plan cuts.
 */
function isSeenFrom(document: Document, element: Element, { level, cut }: PlanView): boolean {
  if (element.level === level.id) return true;
  const { kind } = element.shape;
  const [bottom, top] = heightsOf(document, element);
  if (kind === 'stair') return Math.abs(top - document.elevationOf(level.id)) < 0.3;
  return (kind === 'wall' || kind === 'column') && bottom < cut && top > cut;
}

const notOnCeilings = new Set<Shape['kind']>(['plate', 'stair', 'railing', 'grid']);

/** Categories that are attached to ceilings or are above them. */
const hungCategories: ReadonlySet<string> = new Set(['OST_LightingFixtures', 'OST_MechanicalEquipment']);

export function isShown(document: Document, element: Element, plan: PlanView): boolean {
  const { shape, view, category } = element;
  const { shape: shown } = plan.view ?? {};
  if (shown?.kind === 'view' && shown.hidden?.includes(element.id)) return false;
  if (view !== null) return view === plan.view?.id;
  if (shape.kind === 'level' || shape.kind === 'view') return false;
  if (shape.kind === 'grid') return plan.kind === 'floor';
  // Ceilings are visible only from below, in ceiling plans.
  if (category === 'OST_Ceilings') return plan.kind === 'ceiling' && element.level === plan.level.id;
  if (plan.kind === 'ceiling') {
    const isHung = shape.kind !== 'object' || hungCategories.has(category);
    if (notOnCeilings.has(shape.kind) || !isHung) return false;
  }
  return isSeenFrom(document, element, plan);
}

/** Returns the record of an element in a plan, as Revit's API returns it. */
export function planRecord(document: Document, element: Element, plan: PlanView): Fields {
  const { id, uniqueId, category, shape, name, view } = element;
  const type = document.typeOf(element);
  const [bottom, top] = heightsOf(document, element);
  const isStood = boxOf(document, element);
  // Roofs are shown from above, even if the cut plane crosses them.
  const isBelow = top <= plan.cut || shape.kind === 'roof';
  const rep = bottom >= plan.cut ? 'overhead' : isBelow ? 'projected' : 'cut';
  return {
    id,
    uid: uniqueId,
    kind: kindOfCategory[category] ?? recordKinds[shape.kind] ?? shape.kind,
    level_id: plan.level.id,
    owner_view: view,
    category: categories[category].name,
    builtin: category,
    family: type?.family ?? null,
    type: type?.name ?? (name || null),
    type_id: type?.id ?? null,
    ...(isStood && { bbox: isStood, rep }),
    ...shapeFields(document, element, plan),
  };
}

function shapeFields(document: Document, element: Element, plan: PlanView): Fields {
  const { shape, values, name, category } = element;
  const base = document.elevationOf(element.level);
  switch (shape.kind) {
    case 'wall': {
      const { a, b, angle, left, right, flipped, bottom } = shape;
      const course = { a, b, angle };
      const half = alongCourse(course, courseLength(course) / 2);
      const z = base + bottom;
      return {
        cut_polys: wallFaces(document, element, plan.cut - base).map((ring) => ({ outer: loop(ring) })),
        line: {
          a: [...xy(a), z],
          b: [...xy(b), z],
          ...(angle !== 0 && { mid: [...xy(half.at), z] }),
          width_m: left + right,
          left_m: left,
          right_m: right,
          key_ref: left === right ? 0 : 2,
          flipped,
          orientation: xy(turned(leftOf(half.way), flipped ? Math.PI : 0)),
        },
      };
    }
    case 'opening':
      return openingFields(document, element, shape);
    case 'plate':
      return {
        outline: loop(shape.outline),
        holes: shape.holes.map(loop),
        props: { thickness_m: shape.thickness },
      };
    case 'roof':
      return { outline: loop(shape.corners), holes: [], props: { thickness_m: shape.thickness } };
    case 'room':
      return {
        outline: loop(shape.outline),
        holes: [],
        point: xy(shape.at),
        room: { name: values.ROOM_NAME ?? name, number: values.ROOM_NUMBER ?? '', stamp: xy(shape.at) },
      };
    case 'column':
      return {
        point: xy(shape.at),
        rotation_deg: degrees(shape.angle),
        cut: [loop(outlineOf(document, element))],
      };
    case 'beam': {
      const z = base + shape.top - shape.depth / 2;
      return {
        line: {
          a: [...xy(shape.a), z],
          b: [...xy(shape.b), z],
          width_m: shape.width,
          height_m: shape.depth,
        },
      };
    }
    case 'run': {
      const { a, b, width, height, isRound, system } = shape;
      return {
        line: {
          a: xyz(a),
          b: xyz(b),
          system,
          ...sectionOf(width, height, isRound),
          ...(isRunCategory(category) && { domain: services[category].domain }),
          vertical: isVertical(shape),
        },
        connectors: connectorRecords(document, element),
      };
    }
    case 'stair':
      return stairFields(element, shape, plan, base);
    case 'railing': {
      const first = shape.line[0];
      const last = shape.line.at(-1);
      const closed = first !== undefined && last !== undefined && distance(first, last) < 1e-9;
      return { railing: { path: line(closed ? shape.line.slice(0, -1) : shape.line), closed } };
    }
    case 'object':
      return {
        point: xy(shape.at),
        rotation_deg: degrees(shape.angle),
        symbol: objectSymbol(document.typeOf(element)?.family ?? '', shape),
        connectors: connectorRecords(document, element),
      };
    case 'fitting':
      return { point: xy(shape.at), rotation_deg: degrees(shape.angle) };
    case 'grid':
      return { text: name, symbol: [line([shape.a, shape.b])], line: { a: xy(shape.a), b: xy(shape.b) } };
    case 'text':
      return {
        point: xy(shape.at),
        text: shape.text,
        size_mm: shape.mm,
        ...(shape.align && { align: shape.align }),
        ...(shape.width && { width_mm: shape.width }),
        ...(shape.leader && { leader: { end: xy(shape.leader) } }),
      };
    case 'lines':
      return { symbol: [line(shape.points)], line_style: shape.style ?? 'Thin Lines' };
    case 'region':
      return {
        loops: [shape.outline, ...(shape.holes ?? [])].map(loop),
        solid: false,
        pattern: document.typeOf(element)?.name ?? null,
      };
    case 'cloud':
      return { loops: [loop(shape.outline)], revision: { sequence: shape.revision } };
    case 'dimension':
      return dimensionFields(shape, measuredPoints(document, shape));
    case 'spot': {
      const text = `${shape.level < 0 ? '−' : '±'}${Math.abs(shape.level).toFixed(2)}`;
      const [elbow, end] = shape.leader ?? [];
      const leader = elbow && end && { elbow: xy(elbow), end: xy(end) };
      return { point: xy(shape.at), text, size_mm: 2, ...(leader && { leader }) };
    }
    case 'tag':
      return tagFields(document, element, shape);
    default:
      return {};
  }
}

function tagFields(
  document: Document,
  { host: hostId }: Element,
  { at, key, hasLeader, isUpright }: Extract<Shape, { kind: 'tag' }>,
): Fields {
  const host = hostId === null ? undefined : document.elements.get(hostId);
  const end = host && hasLeader ? middleOf(outlineOf(document, host)) : null;
  const { ALL_MODEL_MARK, ROOM_NAME, ROOM_NUMBER } = host?.values ?? {};
  const named = host?.shape.kind === 'room' ? `${ROOM_NAME}\n${ROOM_NUMBER}` : ALL_MODEL_MARK;
  return {
    point: xy(at),
    text: key ?? String(named || '?'),
    size_mm: 2.5,
    tagged: host ? [host.id] : [],
    ...(key !== undefined && { keynote: { key } }),
    ...(isUpright && { orientation: 'vertical' }),
    ...(end && { leader: { end: xy(end) } }),
  };
}

const degrees = (angle: number): number => round((angle * 180) / Math.PI);

const middleOf = (ring: Ring): Point | null => {
  const first = ring[0];
  const opposite = ring[Math.floor(ring.length / 2)];
  return first && opposite ? middle(first, opposite) : null;
};

/**
 * Returns the fields of a door or window. The symbol contains the door's leaf and its swing, or the window's
 * frame and pane.
 */
function openingFields(
  document: Document,
  element: Element,
  shape: Extract<Shape, { kind: 'opening' }>,
): Fields {
  const place = placeOf(document, element);
  if (!place) return {};
  const { along, width, height, sill, handFlipped, facingFlipped } = shape;
  const { left, right } = place.wall;
  const at = (position: number, side: number) => pointInWall(place, position, side);
  const from = along - width / 2;
  const to = along + width / 2;
  const pane = (left - right) / 2;
  const symbol =
    element.category === 'OST_Doors'
      ? swing(
          at(handFlipped ? to : from, facingFlipped ? -right : left),
          at(handFlipped ? from : to, facingFlipped ? -right : left),
          handFlipped === facingFlipped ? 1 : -1,
        )
      : [
          line([at(from, left), at(to, left)]),
          line([at(from, -right), at(to, -right)]),
          line([at(from, pane), at(to, pane)]),
        ];
  return {
    cut: [loop(outlineOf(document, element))],
    symbol,
    point: xy(at(along, 0)),
    opening: {
      host_id: element.host,
      width_m: width,
      height_m: height,
      sill_m: sill,
      flipped_hand: handFlipped,
      flipped_facing: facingFlipped,
    },
  };
}

function swing(hinge: Point, latch: Point, turn: 1 | -1) {
  const start = Math.atan2(latch.y - hinge.y, latch.x - hinge.x);
  const width = distance(hinge, latch);
  const arc = Array.from({ length: 13 }, (_, step) =>
    polar(hinge, width, start + (turn * step * Math.PI) / 24),
  );
  return [line([hinge, ...arc.slice(-1)]), line(arc)];
}

function objectSymbol(family: string, { at, angle, size }: Extract<Shape, { kind: 'object' }>) {
  const place = (ring: Ring) => line(ring.map((from) => plus(at, turned(from, angle))));
  return strokesOf(family, size.x, size.y).map((stroke) => {
    if (stroke.kind === 'path') {
      return place(stroke.isClosed ? [...stroke.points, ...stroke.points.slice(0, 1)] : stroke.points);
    }
    return place(
      Array.from({ length: 25 }, (_, step) => polar(stroke.center, stroke.radius, (step * Math.PI) / 12)),
    );
  });
}

/**
 * Returns the fields of a stair. On its own level, the cut plane crosses one of the flights. On the level
 * above, all flights are below the cut plane.
 */
function stairFields(
  { level }: Element,
  shape: Extract<Shape, { kind: 'stair' }>,
  plan: PlanView,
  base: number,
): Fields {
  const isOwn = level === plan.level.id;
  const cut = plan.cut - base - shape.bottom;
  return {
    stair: {
      runs: climbOf(shape).map(({ flight, bottom, top }) => ({
        footprint: loop(footprintOf(flight)),
        path: line([flight.from, flight.to]),
        up: isOwn,
        width_m: flight.width,
        risers: flight.risers,
        cut_t: isOwn && cut > bottom && cut < top ? round((cut - bottom) / (top - bottom)) : null,
      })),
      landings: landingsOf(shape).map((footprint) => ({ footprint: loop(footprint) })),
      cut_z: isOwn ? plan.cut : null,
      risers: risersOf(shape),
    },
  };
}

const sectionOf = (width: number, height: number, isRound: boolean) =>
  isRound
    ? { shape: 'Round', diameter_m: width }
    : { shape: 'Rectangular', width_m: width, height_m: height };

const connectorRecords = (document: Document, element: Element) =>
  connectorsOf(document, element).map(({ index, at, way, domain, system, width, height, isRound }) => ({
    index,
    origin: xyz(at),
    direction: xyz(way),
    domain,
    system,
    ...(isRound
      ? { shape: 'Round', radius_m: width / 2 }
      : { shape: 'Rectangular', width_m: width, height_m: height }),
    is_connected: isTaken(document, element, index),
  }));

function dimensionFields({ way, line: on }: Extract<Shape, { kind: 'dimension' }>, points: Ring): Fields {
  const onLine = points
    .map((at) => plus(on, way, dot(minus(at, on), way)))
    .toSorted((a, b) => dot(minus(a, b), way));
  const up = leftOf(way);
  const segments = onLine.flatMap((a, index) => {
    const b = onLine[index + 1];
    if (!b) return [];
    const value = distance(a, b);
    const text = String(Math.round(value * 1000));
    return [
      { value_m: round(value), text, text_point: xy(plus(middle(a, b), up, 0.25)), a: xy(a), b: xy(b) },
    ];
  });
  const first = onLine[0];
  const last = onLine.at(-1);
  return {
    segments,
    rotation_deg: degrees(Math.atan2(way.y, way.x)),
    size_mm: 2,
    ...(first && last && { line: { a: xy(first), b: xy(last) } }),
  };
}

export const areaOf = (ring: Ring): number => Math.abs(signedArea(ring));
