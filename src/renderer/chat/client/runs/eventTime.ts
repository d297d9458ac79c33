import type { RunEnvelope } from '../../../../shared/protocol/frames';
import { serviceNow } from '../serviceClock';

/** Returns the service's time of an event in ms since 1970. Without a valid time, returns the current one. */
export function eventTime(frame: RunEnvelope): number {
  const time = Date.parse(frame.created_at ?? '');
  return Number.isNaN(time) ? serviceNow() : time;
}
