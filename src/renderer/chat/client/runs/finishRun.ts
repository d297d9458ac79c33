import type { AgentRun, RunStep } from '../runTypes';
import { endPause } from './pauses';

export type RunOutcome = 'completed' | 'failed' | 'cancelled';

/** Ends a run and every step that is still in progress. */
export function finishRun(run: AgentRun, outcome: RunOutcome): AgentRun {
  const now = Date.now();
  const finishedAt = run.finished_at ?? new Date(now).toISOString();
  const end = Date.parse(finishedAt);
  const rested = endPause(run, end);
  const worked = end - Date.parse(run.started_at) - (rested.paused_ms ?? 0);
  return {
    ...rested,
    status: outcome,
    finished_at: finishedAt,
    duration_ms: run.duration_ms ?? Math.max(0, worked),
    steps: run.steps.map((step) => finishStep(step, outcome === 'completed', now)),
    reasoning_draft: '',
    computer_active: false,
  };
}

function finishStep(step: RunStep, completed: boolean, now: number): RunStep {
  switch (step.type) {
    case 'reasoning':
      return step.streaming ? { ...step, streaming: false } : step;
    case 'tool':
      if (step.status !== 'running') return step;
      return { ...step, status: completed ? 'ok' : 'cancelled' };
    case 'subagent':
      if (step.status !== 'running') return step;
      return { ...step, status: completed ? 'completed' : 'cancelled', finished_at: now };
    default:
      return step;
  }
}
