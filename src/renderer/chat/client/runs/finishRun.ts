import type { AgentRun, RunStep } from '../runTypes';
import { serviceNow } from '../serviceClock';
import { endPause } from './pauses';

export type RunOutcome = 'completed' | 'failed' | 'cancelled';

/** Ends a run and every step that is still in progress. */
export function finishRun(run: AgentRun, outcome: RunOutcome): AgentRun {
  const finishedAt = run.finished_at ?? new Date(serviceNow()).toISOString();
  const end = Date.parse(finishedAt);
  const rested = endPause(run, end);
  const worked = end - Date.parse(run.started_at) - (rested.paused_ms ?? 0);
  return withEndedSteps({
    ...rested,
    status: outcome,
    finished_at: finishedAt,
    duration_ms: run.duration_ms ?? Math.max(0, worked),
    computer_active: false,
  });
}

/** Ends the steps of an ended run that are still in progress. */
export function withEndedSteps(run: AgentRun): AgentRun {
  const now = serviceNow();
  const steps = run.steps.map((step) => finishStep(step, run.status === 'completed', now));
  const isChanged = steps.some((step, at) => step !== run.steps[at]);
  // An unchanged list keeps its identity, by which views and caches recognise it.
  return { ...run, reasoning_draft: '', steps: isChanged ? steps : run.steps };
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
