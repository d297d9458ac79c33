import type { RunStatus } from '../../../../shared/protocol/rest';
import type { AgentRun } from '../../client/runTypes';

/** Returns the time in ms that the run has worked, without the time it waited for the user. */
export function activeElapsedMs(
  run: Pick<AgentRun, 'started_at' | 'paused_ms' | 'paused_since'>,
  elapsedMs: number,
): number {
  const until = run.paused_since ? run.paused_since - Date.parse(run.started_at) : elapsedMs;
  return Math.max(0, until - (run.paused_ms ?? 0));
}

export const RUN_STATUS_WORDS: Readonly<Record<RunStatus, string>> = {
  queued: 'Working for',
  running: 'Working for',
  waiting_user: 'Waiting for you',
  completed: 'Worked for',
  failed: 'Failed after',
  cancelled: 'Stopped after',
};
