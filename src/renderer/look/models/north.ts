import { roundTo } from '../../../shared/geometry/roundTo';
import { LOOK_SIDES, type LookSide } from '../../../shared/records/look';

const COMPASS = ['north', 'north-east', 'east', 'south-east', 'south', 'south-west', 'west', 'north-west'];
/** Directions of the sides in degrees, clockwise from the model's y axis. */
const BEARINGS: Readonly<Record<LookSide, number>> = { north: 0, east: 90, south: 180, west: 270 };

/** Returns where a side of the model faces if north lies `north` degrees clockwise from the y axis. */
export function facingOf(side: LookSide, north: number): string {
  const eighths = Math.round((BEARINGS[side] - north) / 45);
  return COMPASS[(eighths + 2 * COMPASS.length) % COMPASS.length] ?? side;
}

/** Tells the agent where north lies. */
export function northNote(north: number): string {
  const turn = `North lies ${roundTo(Math.abs(north), 1)}° ${north > 0 ? 'clockwise' : 'anticlockwise'} from y.`;
  const sides = LOOK_SIDES.map((side) => `${side} faces ${facingOf(side, north)}`);
  return `${turn} Views and their titles name sides by the axes instead: ${sides.join(', ')}. Tell the user the true directions.`;
}
