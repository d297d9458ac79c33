import type { RunEnvelope } from '../../../../shared/protocol/frames';

/** When an event happened, in milliseconds since the epoch. */
export function eventTime(frame: RunEnvelope): number {
  const time = Date.parse(frame.created_at ?? '');
  return Number.isNaN(time) ? Date.now() : time;
}
