import { isOpenGate } from '../../client/runs/gates';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import { findStep } from '../../client/runs/stepList';
import type { AgentRun, GateStep } from '../../client/runTypes';
import { mainSteps } from './stepLists';

/**
 * Whether something on the screen already shows that the run continues, or the run is not continuing by
 * itself.
 */
function hasLiveActivity(run: AgentRun): boolean {
  if (!isActiveRunStatus(run.status) || run.status === 'waiting_user' || run.waits_elsewhere) return true;
  if (run.message_draft.trim()) return true;
  const last = mainSteps(run.steps).at(-1);
  if (!last) return false;
  if (last.type === 'tool') {
    return last.status === 'running' && last.kind !== 'spawn_subagents' && last.kind !== 'ask_user';
  }
  return isOpenGate(last);
}

export function isWaitingForSubagents(run: AgentRun): boolean {
  return (
    isActiveRunStatus(run.status) &&
    mainSteps(run.steps).some(
      (step) => step.type === 'tool' && step.kind === 'wait_subagents' && step.status === 'running',
    )
  );
}

export function showsThinking(run: AgentRun): boolean {
  return (
    isActiveRunStatus(run.status) &&
    run.status !== 'waiting_user' &&
    !isWaitingForSubagents(run) &&
    !hasLiveActivity(run)
  );
}

export interface WorkingAgent {
  readonly id: string;
  readonly title: string;
}

const titleOf = (title: string | undefined): string => title?.trim() || 'Subagent';

export function runningSubagents(run: AgentRun): readonly WorkingAgent[] {
  return mainSteps(run.steps).flatMap((step) =>
    step.type === 'subagent' && step.status === 'running'
      ? [{ id: step.id, title: titleOf(step.title) }]
      : [],
  );
}

export interface SubagentGate {
  readonly gate: GateStep;
  /** Title of the agent that is waiting. */
  readonly agent: string;
}

/** Returns the requests of subagents that wait for the user. Their steps are not among the run's own rows. */
export function openSubagentGates({ status, steps }: AgentRun): readonly SubagentGate[] {
  if (!isActiveRunStatus(status)) return [];
  return steps.flatMap((step) => {
    if (!step.subagent_id || !isOpenGate(step)) return [];
    const agent = findStep(steps, 'subagent', step.subagent_id);
    return [{ gate: step, agent: titleOf(agent?.title) }];
  });
}
