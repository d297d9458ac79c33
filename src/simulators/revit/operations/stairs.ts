import { numberOf, recordsOf, textOf } from '../../frame/values';
import { distance, leftOf, minus, plus, unit } from '../../geometry/points';
import { type Maker, refuse, requiredElement, requiredPoint, typeIn } from './making';

/**
 * Offset of a flight from the drawn line in multiples of its width, depending on whether the line is the left
 * edge, the centre or the right edge.
 */
const SIDES: Readonly<Record<string, number>> = { left: -0.5, center: 0, right: 0.5 };

export const stairs: Maker = (document, data) => {
  const level = requiredElement(document, data.base_level, 'level');
  const upper = requiredElement(document, data.top_level, 'level');
  const type = typeIn(document, data, 'OST_Stairs');
  const { riser_m: highest = 0.19, tread_m: tread = 0.25, run_width_m: narrowest = 0.9 } = type.dims;
  const bottom = numberOf(data.base_offset);
  const between = document.elevationOf(upper.id) - document.elevationOf(level.id);
  const height = between + numberOf(data.top_offset) - bottom;
  if (height <= 0) throw refuse('The top of the stair must be above its base', 'failed');
  const width = numberOf(data.width, 1.2);
  if (width < narrowest - 1e-6) throw refuse(`The type takes no runs under ${narrowest} m`, 'failed');
  const aside = (SIDES[textOf(data.justification, 'center')] ?? 0) * width;
  const flights = recordsOf(data.runs).map((run) => {
    const a = requiredPoint(run.a, 'run.a');
    const b = requiredPoint(run.b, 'run.b');
    const side = leftOf(unit(minus(b, a)));
    const risers = numberOf(run.risers);
    if (distance(a, b) < (risers - 1) * tread - 0.001)
      throw refuse('A run is too short for its treads', 'failed');
    return { from: plus(a, side, aside), to: plus(b, side, aside), width, risers };
  });
  const needed = Math.ceil(height / highest - 1e-9);
  const risers = flights.reduce((sum, flight) => sum + flight.risers, 0);
  if (risers !== needed) {
    throw refuse(`The stair has ${risers} risers and needs ${needed} to reach its top level`, 'failed');
  }
  const shape = { kind: 'stair', flights, bottom, height } as const;
  return [document.add({ category: 'OST_Stairs', type: type.id, level: level.id, shape })];
};
