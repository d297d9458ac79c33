import { distance, leftOf, minus, type Point, plus, type Ring, turned, unit } from '../geometry/points';
import type { Corner, Solid } from '../geometry/solids';
import type { Document } from './Document';
import type { CategoryId, Element, Join, Shape } from './elements';

/** A duct, pipe, cable tray or conduit. */
export type Run = Extract<Shape, { kind: 'run' }>;
type Section = Pick<Run, 'width' | 'height' | 'isRound'>;

interface Service {
  /** Name of the domain in plans. `connector` is its name in connectors. */
  readonly domain: string;
  readonly connector: string;
  readonly fitting: CategoryId;
}

export const services = {
  OST_DuctCurves: { domain: 'hvac', connector: 'DomainHvac', fitting: 'OST_DuctFitting' },
  OST_PipeCurves: { domain: 'piping', connector: 'DomainPiping', fitting: 'OST_PipeFitting' },
  OST_CableTray: {
    domain: 'electrical',
    connector: 'DomainCableTrayConduit',
    fitting: 'OST_CableTrayFitting',
  },
  OST_Conduit: { domain: 'electrical', connector: 'DomainCableTrayConduit', fitting: 'OST_ConduitFitting' },
} as const satisfies Partial<Record<CategoryId, Service>>;

export type RunCategory = keyof typeof services;
export const isRunCategory = (category: CategoryId): category is RunCategory =>
  Object.hasOwn(services, category);

export interface Connector extends Section {
  readonly index: number;
  readonly at: Corner;
  /** Direction that points away from the element. */
  readonly way: Corner;
  readonly domain: string;
  readonly system: string | null;
}

/**
 * A connector of mechanical equipment. Its position is measured from the centre of the base, in fractions of
 * the equipment's size.
 */
interface Port extends Section {
  readonly at: Corner;
  readonly way: Point;
  readonly domain: string;
  readonly system: string;
}

const duct = { width: 0.5, height: 0.25, isRound: false, domain: services.OST_DuctCurves.connector };
const pipe = { width: 0.05, height: 0.05, isRound: true, domain: services.OST_PipeCurves.connector };

const ports: Readonly<Record<string, readonly Port[]>> = {
  'Air Handling Unit': [
    { ...duct, at: { x: 0.5, y: 0, z: 0.5 }, way: { x: 1, y: 0 }, system: 'Supply Air' },
    { ...duct, at: { x: -0.5, y: 0, z: 0.5 }, way: { x: -1, y: 0 }, system: 'Return Air' },
    { ...pipe, at: { x: 0, y: -0.5, z: 0.5 }, way: { x: 0, y: -1 }, system: 'Domestic Cold Water' },
  ],
};

export const isVertical = ({ a, b }: Pick<Run, 'a' | 'b'>): boolean => distance(a, b) < 0.001;

const lengthOf = ({ x, y, z }: Corner): number => Math.hypot(x, y, z);
const between = (from: Corner, to: Corner): Corner => ({ ...minus(to, from), z: to.z - from.z });
export const distanceInSpace = (one: Corner, other: Corner): number => lengthOf(between(one, other));

function wayTo(from: Corner, to: Corner): Corner {
  const way = between(from, to);
  const length = lengthOf(way) || 1;
  return { x: way.x / length, y: way.y / length, z: way.z / length };
}

export function connectorsOf(document: Document, element: Element): readonly Connector[] {
  const { shape, category, level } = element;
  if (shape.kind === 'run' && isRunCategory(category)) {
    const { a, b, width, height, isRound, system } = shape;
    const same = { width, height, isRound, system, domain: services[category].connector };
    return [
      { ...same, index: 0, at: a, way: wayTo(b, a) },
      { ...same, index: 1, at: b, way: wayTo(a, b) },
    ];
  }
  if (shape.kind !== 'object') return [];
  const { at, angle, size, bottom } = shape;
  const base = document.elevationOf(level) + bottom;
  return (ports[document.typeOf(element)?.family ?? ''] ?? []).map((port, index) => {
    const from = turned({ x: port.at.x * size.x, y: port.at.y * size.y }, angle);
    const way = { ...turned(port.way, angle), z: 0 };
    return { ...port, index, at: { ...plus(at, from), z: base + port.at.z * size.z }, way };
  });
}

/** Returns all elements that are connected to an element, whichever of them stores the connection. */
export function joinedWith(document: Document, { id, joins = [] }: Element): readonly Element[] {
  const others = [...document.elements.values()].filter((other) => other.joins?.some(({ to }) => to === id));
  return [...joins.flatMap(({ to }) => document.elements.get(to) ?? []), ...others];
}

/** Whether a connector is in use. Connections to deleted elements don't count. */
export function isTaken(document: Document, { id, joins = [] }: Element, index: number): boolean {
  const isJoin = (join: Join) => join.own === index && document.elements.has(join.to);
  return (
    joins.some(isJoin) ||
    [...document.elements.values()].some((other) =>
      other.joins?.some(({ to, connector }) => to === id && connector === index),
    )
  );
}

/** Returns the point of a run that is closest to the given point in plan. */
export function placeOnRun({ a, b }: Run, at: Point): Corner {
  const way = minus(b, a);
  const share = ((at.x - a.x) * way.x + (at.y - a.y) * way.y) / (way.x ** 2 + way.y ** 2 || 1);
  const along = Math.min(1, Math.max(0, share));
  return { ...plus(a, way, along), z: a.z + (b.z - a.z) * along };
}

/** Returns the corners of a run in plan. */
function edges({ a, b, width }: Run): Ring {
  const aside = leftOf(unit(minus(b, a)));
  return [plus(a, aside, width / 2), plus(b, aside, width / 2), plus(b, aside, -width / 2)].concat(
    plus(a, aside, -width / 2),
  );
}

/**
 * Returns the solid of a sloping run. Returns null for horizontal and vertical runs, which are fully
 * described by their outline and heights.
 */
export function slopingSolid(run: Run, surface: string): Solid | null {
  const { a, b, height } = run;
  if (isVertical(run) || Math.abs(a.z - b.z) < 0.001) return null;
  const heights = [a.z, b.z, b.z, a.z];
  const corners = edges(run).map((at, index) => ({ ...at, z: (heights[index] ?? a.z) + height / 2 }));
  return { kind: 'plate', surface, corners, thickness: height };
}

/**
 * Returns the family of the fitting that connects these ends. A run that is joined between its ends counts as
 * two.
 */
export function fittingFor(ends: readonly Connector[], isTap: boolean): string {
  const [first, second] = ends;
  if (isTap || !first || !second || ends.length > 2) {
    return ['Cap', 'Elbow', 'Tee', 'Cross'][ends.length + (isTap ? 1 : -1)] ?? 'Cross';
  }
  // The ends of a straight connection point in opposite directions.
  if (distanceInSpace(first.way, second.way) < 1.99) return 'Elbow';
  return first.width === second.width && first.height === second.height ? 'Union' : 'Transition';
}
