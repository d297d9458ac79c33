import type { AgentRun, RunStep } from '../runTypes';
import { liveReasoning } from './reasoning';
import { isActiveRunStatus } from './runStatus';
import { appendStep, findStep } from './stepList';

/**
 * Adds what only this page knows to a run that was built from stored events: images, answers that were just
 * given, requests from the core, and text that is being streamed.
 */
export function keepLocalParts(run: AgentRun, old: AgentRun | undefined): AgentRun {
  const active = isActiveRunStatus(run.status);
  if (!old) return active ? run : withoutLiveParts(run);
  let steps: readonly RunStep[] = run.steps.map((step) => withLocalParts(step, old));
  for (const step of old.steps) {
    const isLocal = step.type === 'approval' && step.source === 'local';
    if (isLocal && !findStep(steps, 'approval', step.id)) steps = appendStep(steps, step);
  }
  // If the run has missed events since, the streamed text is no longer its latest text.
  const isLatest = old.last_seq >= run.last_seq;
  const message_draft = isLatest ? old.message_draft : run.message_draft;
  if (!active) return withoutLiveParts({ ...run, steps, message_draft });
  if (!isLatest) return { ...run, steps };
  const live = liveReasoning(old.steps, '');
  if (live && !liveReasoning(steps, '')) steps = appendStep(steps, live.step);
  return {
    ...run,
    steps,
    status: isActiveRunStatus(old.status) ? old.status : run.status,
    reasoning_draft: old.reasoning_draft,
    message_draft,
  };
}

/**
 * Removes what only an active run has. A run that was stopped or has failed keeps its unfinished answer, because
 * no finished one follows.
 */
function withoutLiveParts(run: AgentRun): AgentRun {
  const message_draft = run.status === 'completed' ? '' : run.message_draft;
  return { ...run, reasoning_draft: '', message_draft, computer_active: false };
}

function withLocalParts(step: RunStep, run: AgentRun): RunStep {
  switch (step.type) {
    case 'tool': {
      const old = findStep(run.steps, step.type, step.id);
      if (!old?.screenshot || step.screenshot) return step;
      const { screenshot, screenshot_size = step.screenshot_size, pointer = step.pointer, shots } = old;
      return { ...step, screenshot, screenshot_size, pointer, ...(shots && { shots }) };
    }
    case 'approval': {
      const old = findStep(run.steps, step.type, step.id);
      return old?.resolved === undefined ? step : { ...step, resolved: old.resolved, auto: old.auto };
    }
    case 'safety_check': {
      const old = findStep(run.steps, step.type, step.id);
      return old?.resolved === undefined ? step : { ...step, resolved: old.resolved };
    }
    case 'question': {
      const old = findStep(run.steps, step.type, step.id);
      if (!old || step.answers || step.timedOut) return step;
      const { answer, answers, selections, held, timedOut } = old;
      return { ...step, answer, answers, selections, held, timedOut };
    }
    default:
      return step;
  }
}
