import type { AgentRun } from '../runTypes';

/** Pauses the run's clock while a question waits for the user. */
export function startPause(run: AgentRun, at: number): AgentRun {
  return { ...run, paused_since: run.paused_since ?? at };
}

export function endPause(run: AgentRun, at: number): AgentRun {
  if (run.paused_since === null || run.paused_since === undefined) return run;
  const paused = (run.paused_ms ?? 0) + Math.max(0, at - run.paused_since);
  return { ...run, paused_ms: paused, paused_since: null };
}
