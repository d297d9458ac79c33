import {
  band,
  distance,
  leftOf,
  minus,
  type Point,
  plus,
  turnedRectangle,
  unit,
} from '../../geometry/points';
import type { Solid } from '../../geometry/solids';
import { type Flight, stairSteps } from '../../house/fittings';
import { PENS } from '../attributes';
import type { Element } from '../Project';
import { type Fields, numberOf, ringOf } from '../values';
import { circle, hatch, line, path } from './primitives';

/** Returns the flights of a stair: one along each segment of its baseline, with a landing at each corner. */
function flightsOf(details: Fields): readonly Flight[] {
  const baseline = ringOf(details.baseLinePoints);
  const width = numberOf(details.flightWidth, 1);
  const ways = baseline.slice(1).flatMap((end, index) => {
    const start = baseline[index];
    if (!start) return [];
    const way = unit(minus(end, start));
    const from = index === 0 ? start : plus(start, way, width / 2);
    const to = index === baseline.length - 2 ? end : plus(end, way, -width / 2);
    return (to.x - from.x) * way.x + (to.y - from.y) * way.y > 0.2 ? [{ from, to }] : [];
  });
  const length = ways.reduce((sum, { from, to }) => sum + distance(from, to), 0);
  const risers = numberOf(details.numberOfRisers, 16);
  let walked = 0;
  let climbed = 0;
  return ways.map(({ from, to }) => {
    walked += distance(from, to);
    const before = climbed;
    climbed = Math.round((risers * walked) / length);
    return { from, to, width, risers: climbed - before };
  });
}

export function drawStair(perMillimetre: number, { details }: Element): readonly Fields[] {
  const baseline = ringOf(details.baseLinePoints);
  const [last, end] = baseline.slice(-2);
  const flights = flightsOf(details);
  const [first] = flights;
  if (!last || !end || !first) return [];
  const arrow = 1.5 * perMillimetre;
  const way = unit(minus(end, last));
  const barb = (aside: 1 | -1) => plus(plus(end, way, -arrow), leftOf(way), (aside * arrow) / 2);
  const foot = plus(first.from, unit(minus(first.to, first.from)), 0.12);
  return [
    ...hatch([band(baseline, first.width)], { doFrame: true, contourPen: PENS.contour }),
    ...flights.flatMap((flight, index) => {
      const treads = Math.max(1, flight.risers - 1);
      // The outline of the stair already contains its first and last line, but landings need a line at both
      // ends.
      const from = index === 0 ? 1 : 0;
      const to = index === flights.length - 1 ? treads - 1 : treads;
      return Array.from({ length: Math.max(0, to - from + 1) }, (_, tread) =>
        treadLine(flight, (from + tread) / treads),
      );
    }),
    circle(foot, 0.05, PENS.contour),
    path([foot, ...baseline.slice(1)], PENS.contour),
    path([barb(1), end, barb(-1)], PENS.contour),
  ];
}

function treadLine({ from, to, width }: Flight, share: number): Fields {
  const at = plus(from, minus(to, from), share);
  const side = leftOf(unit(minus(to, from)));
  return line(plus(at, side, width / 2), plus(at, side, -width / 2), PENS.thin);
}

export function stairSolids({ details }: Element, bottom: number, top: number): readonly Solid[] {
  const flights = flightsOf(details);
  const risers = flights.reduce((sum, flight) => sum + flight.risers, 0);
  const corners = ringOf(details.baseLinePoints).slice(1, -1);
  let height = bottom;
  return flights.flatMap((flight, index) => {
    const start = height;
    height += ((top - bottom) * flight.risers) / risers;
    const corner = corners[index];
    return [...stairSteps(flight, start, height), ...(corner ? [landing(corner, flight, height)] : [])];
  });
}

function landing(corner: Point, { from, to, width }: Flight, top: number): Solid {
  const outline = turnedRectangle(corner, width, width, Math.atan2(to.y - from.y, to.x - from.x));
  return { kind: 'prism', surface: 'Oak', outline, bottom: top - 0.2, top };
}
