/**
 * Distance in metres from the origin beyond which a model is moved. Graphics cards use 32-bit numbers, which
 * differ by half a millimetre there, and by half a metre in a national grid.
 */
const MAX_DISTANCE_M = 5000;
/**
 * The distance in metres by which a model is moved is a multiple of this, so that coordinates stay
 * recognisable.
 */
const MOVE_STEP_M = 1000;

/** Returns the distance in metres by which a model is moved along an axis to bring it near the origin. */
export const distanceToMove = (position: number): number =>
  Math.abs(position) > MAX_DISTANCE_M ? Math.round(position / MOVE_STEP_M) * MOVE_STEP_M : 0;
