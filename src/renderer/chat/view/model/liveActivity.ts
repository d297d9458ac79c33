import { isActiveRunStatus } from '../../client/runs';
import { isOpenGate } from '../../client/runs/gates';
import { findStep } from '../../client/runs/stepList';
import type { AgentRun, GateStep } from '../../client/runTypes';
import { mainSteps } from './stepLists';

/** Something on screen already shows that the run goes on, or the run does not go on by itself. */
function hasLiveActivity(run: AgentRun): boolean {
  if (!isActiveRunStatus(run.status) || run.status === 'waiting_user') return true;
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
  /** The title of the agent that waits. */
  readonly agent: string;
}

/** Where other agents of a run wait for the person. Their steps are not among the run's own rows. */
export function openSubagentGates({ status, steps }: AgentRun): readonly SubagentGate[] {
  if (!isActiveRunStatus(status)) return [];
  return steps.flatMap((step) => {
    if (!step.subagent_id || !isOpenGate(step)) return [];
    const agent = findStep(steps, 'subagent', step.subagent_id);
    return [{ gate: step, agent: titleOf(agent?.title) }];
  });
}
