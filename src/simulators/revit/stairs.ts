import { band, boundsOf, dot, leftOf, minus, plus, type Ring, rectangle, unit } from '../geometry/points';
import type { Solid } from '../geometry/solids';
import { type Flight, stairSteps } from '../house/fittings';
import type { Shape } from './elements';

type StairShape = Extract<Shape, { kind: 'stair' }>;

const LANDING_DEPTH = 0.2;
/** Minimum depth of a landing in metres. */
const MIN_LANDING = 0.1;

export const footprintOf = ({ from, to, width }: Flight): Ring => band([from, to], width);

export const risersOf = ({ flights }: Pick<StairShape, 'flights'>): number =>
  flights.reduce((sum, { risers }) => sum + risers, 0);

/** Returns the heights at which each flight starts and ends, measured from the foot of the stair. */
export function climbOf(stair: Pick<StairShape, 'flights' | 'height'>) {
  const riser = stair.height / risersOf(stair);
  let done = 0;
  return stair.flights.map((flight) => {
    const bottom = done * riser;
    done += flight.risers;
    return { flight, bottom, top: done * riser };
  });
}

/**
 * Returns the landings between the flights. Each is as wide as both flights together, and extends to the far
 * edge of the next one.
 */
export function landingsOf({ flights }: Pick<StairShape, 'flights'>): readonly Ring[] {
  return flights.slice(1).map((next, index) => {
    const before = flights[index] ?? next;
    const way = unit(minus(before.to, before.from));
    const side = leftOf(way);
    const across = [...footprintOf(before), ...footprintOf(next)].map((at) =>
      dot(minus(at, before.to), side),
    );
    const along = footprintOf(next).map((at) => dot(minus(at, before.to), way));
    const corners = rectangle(0, Math.min(...across), Math.max(MIN_LANDING, ...along), Math.max(...across));
    return corners.map(({ x, y }) => plus(plus(before.to, way, x), side, y));
  });
}

/** Returns the outline of a stair. If it has several flights, this is the rectangle around them. */
export function stairOutline(stair: StairShape): Ring {
  const footprints = [...stair.flights.map(footprintOf), ...landingsOf(stair)];
  const [only, ...others] = footprints;
  const bounds = boundsOf([only ?? [], ...others].flat());
  if (others.length === 0 || !bounds) return only ?? [];
  return rectangle(bounds.xMin, bounds.yMin, bounds.xMax, bounds.yMax);
}

export function stairSolids(stair: StairShape, base: number): readonly Solid[] {
  const climb = climbOf(stair);
  const landings = landingsOf(stair).map((outline, index): Solid => {
    const top = base + (climb[index]?.top ?? 0);
    return { kind: 'prism', surface: 'Oak', outline, bottom: top - LANDING_DEPTH, top };
  });
  const steps = climb.flatMap(({ flight, bottom, top }) => stairSteps(flight, base + bottom, base + top));
  return [...steps, ...landings];
}
