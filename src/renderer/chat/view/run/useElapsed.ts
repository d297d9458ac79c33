import { useNow } from '../../../kit/useNow';
import { serviceNow } from '../../client/serviceClock';

/** Half of the shortest time that the labels show, so that no second is skipped. */
const REFRESH_MS = 500;

/** Returns the time in ms since `start`, a time of the service, and updates it while the work runs. */
export function useElapsed(start: string | number | null | undefined, running: boolean): number {
  useNow(running, REFRESH_MS);
  const began = typeof start === 'string' ? Date.parse(start) : (start ?? Number.NaN);
  return Number.isNaN(began) ? 0 : Math.max(0, serviceNow() - began);
}
