import type { RunEnvelope } from '../../../../shared/protocol/frames';

/** Returns the time of an event in ms since 1970. Without a valid time, returns the current one. */
export function eventTime(frame: RunEnvelope): number {
  const time = Date.parse(frame.created_at ?? '');
  return Number.isNaN(time) ? Date.now() : time;
}
