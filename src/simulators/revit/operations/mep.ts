import { itemsOf, numberOf, recordOf } from '../../frame/values';
import { leftOf, minus, plus, unit } from '../../geometry/points';
import type { Corner } from '../../geometry/solids';
import type { Document } from '../Document';
import type { Element, Join } from '../elements';
import {
  type Connector,
  connectorsOf,
  distanceInSpace,
  fittingFor,
  isRunCategory,
  isTaken,
  placeOnRun,
  type Run,
  type RunCategory,
  services,
} from '../mep';
import { systems } from './lookups';
import { type Fields, type Made, type Maker, refuse, requiredElement, requiredPoint, typeIn } from './making';

/** Maximum distance in metres between ends that a fitting can connect. */
const REACH = 0.01;

interface FreeEnd {
  readonly element: Element;
  readonly connector: Connector;
}

/**
 * Returns an unconnected connector, which is given by its index or as "start" or "end". Returns null if the
 * data doesn't refer to an element.
 */
function freeEndIn(document: Document, value: unknown, made: Made): FreeEnd | null {
  const reference = recordOf(value);
  const id = made(reference) ?? reference.element_id;
  if (typeof id !== 'number') return null;
  const element = document.elements.get(id);
  if (!element) throw refuse(`There is no element ${id}`, 'not_found');
  const index = { start: 0, end: 1 }[String(reference.connector)] ?? reference.connector;
  const connector = connectorsOf(document, element).find((each) => each.index === index);
  if (!connector) throw refuse(`Element ${id} has no connector ${String(reference.connector)}`, 'not_found');
  if (isTaken(document, element, connector.index)) {
    throw refuse(`A connector of element ${id} is already connected`, 'fitting_failed');
  }
  return { element, connector };
}

/** End point of a run, with the connector or run that it is joined to. */
interface End {
  readonly at: Corner;
  readonly join?: Omit<Join, 'own'>;
  readonly system?: string | null;
}

function endIn(document: Document, value: unknown, made: Made, height: number, name: string): End {
  const free = freeEndIn(document, value, made);
  if (free) {
    const { at, index, system } = free.connector;
    return { at, system, join: { to: free.element.id, connector: index } };
  }
  const { curve, point } = recordOf(value);
  if (curve !== undefined) {
    const met = requiredRun(document, curve);
    return {
      at: placeOnRun(met.shape, requiredPoint(point, name)),
      join: { to: met.element.id, connector: null },
      system: met.shape.system,
    };
  }
  const z = Array.isArray(value) ? value[2] : undefined;
  return { at: { ...requiredPoint(value, name), z: numberOf(z, height) } };
}

function requiredRun(document: Document, id: unknown): { readonly element: Element; readonly shape: Run } {
  const element = requiredElement(document, id, 'run');
  if (element.shape.kind !== 'run')
    throw refuse(`Element ${element.id} isn’t a duct, pipe, cable tray or conduit`);
  return { element, shape: element.shape };
}

/**
 * Returns the offset from the drawn line to the centre of a run. If the line is the left edge, the centre is
 * on its right.
 */
function shiftIn(
  { justification }: Fields,
  a: Corner,
  b: Corner,
  { width, height }: Pick<Run, 'width' | 'height'>,
) {
  const { horizontal, vertical } = recordOf(justification);
  const aside = { left: -width / 2, right: width / 2 }[String(horizontal)] ?? 0;
  const up = { top: -height / 2, bottom: height / 2 }[String(vertical)] ?? 0;
  if (aside === 0 && up === 0) return null;
  return { ...plus({ x: 0, y: 0 }, leftOf(unit(minus(b, a))), aside), z: up };
}

const shifted = (at: Corner, by: Corner, times = 1): Corner => ({
  ...plus(at, by, times),
  z: at.z + by.z * times,
});

const run =
  (category: RunCategory): Maker =>
  (document, data, made) => {
    const on = requiredElement(document, data.level, 'level');
    const height = document.elevationOf(on.id) + numberOf(data.offset, 2.5);
    const from = endIn(document, data.from, made, height, 'from');
    const to = endIn(document, data.to, made, height, 'to');
    const slope = numberOf(data.slope_deg);
    const rise = Math.hypot(to.at.x - from.at.x, to.at.y - from.at.y) * Math.tan((slope * Math.PI) / 180);
    const end = slope !== 0 && !to.join ? { ...to.at, z: from.at.z + rise } : to.at;
    if (distanceInSpace(from.at, end) < REACH) throw refuse('The run is too short', 'too_short');

    const { id: type, dims } = typeIn(document, data, category);
    const isRound = data.width === undefined;
    const width = numberOf(data.width ?? data.diameter, dims.diameter_m ?? 0.1);
    const size = { width, height: numberOf(data.height, width), isRound };
    const known = category === 'OST_DuctCurves' || category === 'OST_PipeCurves' ? systems[category] : null;
    const requestedSystem = known?.find(({ id }) => id === recordOf(data.system_type).id)?.name;
    const shift = shiftIn(data, from.at, end, size);
    const joins = [from, to].flatMap(({ join }, own) => (join ? [{ ...join, own }] : []));
    return [
      document.add({
        category,
        type,
        level: on.id,
        ...(joins.length > 0 && { joins }),
        shape: {
          kind: 'run',
          a: shift ? shifted(from.at, shift) : from.at,
          b: shift ? shifted(end, shift) : end,
          ...size,
          system: known && (requestedSystem ?? from.system ?? to.system ?? 'Undefined'),
          ...(shift && { shift }),
        },
      }),
    ];
  };

/**
 * Whether an end can be connected at a point. Either its drawn end or the centre of its body must be there.
 */
function canMeet(end: FreeEnd, place: Corner): boolean {
  const { shape } = end.element;
  const { at } = end.connector;
  const drawn = shape.kind === 'run' && shape.shift ? shifted(at, shape.shift, -1) : at;
  return Math.min(distanceInSpace(at, place), distanceInSpace(drawn, place)) <= REACH;
}

const fitting: Maker = (document, data, made) => {
  const ends = itemsOf(data.connectors).flatMap((value) => freeEndIn(document, value, made) ?? []);
  const [first] = ends;
  if (!first || ends.length > 4) throw refuse('A fitting joins one to four connectors');
  const { curve, point } = recordOf(data.tap);
  const tapped = curve === undefined ? null : requiredRun(document, curve);
  const { shape } = first.element;
  const drawn =
    shape.kind === 'run' && shape.shift ? shifted(first.connector.at, shape.shift, -1) : first.connector.at;
  const at = tapped ? placeOnRun(tapped.shape, requiredPoint(point, 'tap.point')) : drawn;
  const isOneDomain = ends.every(({ connector }) => connector.domain === first.connector.domain);
  if (!isOneDomain || !ends.every((end) => canMeet(end, at))) {
    throw refuse('The connectors can not be joined by a fitting', 'fitting_failed');
  }

  const run = [...ends.map(({ element }) => element), ...(tapped ? [tapped.element] : [])].find((element) =>
    isRunCategory(element.category),
  );
  if (!run || !isRunCategory(run.category)) throw refuse('There is no run to join', 'fitting_failed');
  const category = services[run.category].fitting;
  const connectors = ends.map(({ connector }) => connector);
  const family = fittingFor(connectors, tapped !== null);
  const width = Math.max(...connectors.map((connector) => connector.width));
  const height = Math.max(...connectors.map((connector) => connector.height));
  const { way } = first.connector;
  return [
    document.add({
      category,
      type: document.typeFor({ category, family, name: 'Standard' }).id,
      level: run.level,
      joins: [
        ...ends.map(({ element, connector }) => ({ own: null, to: element.id, connector: connector.index })),
        ...(tapped ? [{ own: null, to: tapped.element.id, connector: null }] : []),
      ],
      shape: { kind: 'fitting', at, angle: Math.atan2(way.y, way.x), width, height },
    }),
  ];
};

export const mepMakers: Readonly<Record<string, Maker>> = {
  Duct: run('OST_DuctCurves'),
  Pipe: run('OST_PipeCurves'),
  CableTray: run('OST_CableTray'),
  Conduit: run('OST_Conduit'),
  Fitting: fitting,
};
