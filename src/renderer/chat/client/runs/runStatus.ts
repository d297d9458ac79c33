import { ACTIVE_RUN_STATUSES, FINISHED_RUN_STATUSES, type RunStatus } from '../../../../shared/protocol/rest';
import type { AgentRun } from '../runTypes';
import type { ChatSession } from '../sessionTypes';

export function isActiveRunStatus(status: RunStatus): boolean {
  return (ACTIVE_RUN_STATUSES as readonly string[]).includes(status);
}

export function isFinishedRunStatus(status: RunStatus): boolean {
  return (FINISHED_RUN_STATUSES as readonly string[]).includes(status);
}

const CUT_OFF_CODES: readonly string[] = ['connection_lost', 'bridge_disconnected', 'resume_failed'];

/** Whether the run failed because its connection was lost. Such a run can be continued. */
export function isCutOffRun(run: AgentRun): boolean {
  return run.status === 'failed' && CUT_OFF_CODES.includes(run.error?.code ?? '');
}

/** Returns the id of the interrupted run that the chat offers to continue, or null. */
export function cutOffRunId(
  session: Pick<ChatSession, 'runs' | 'runOrder' | 'cutOffClosedRun'>,
): string | null {
  const runs = session.runOrder.flatMap((id) => session.runs[id] ?? []);
  const last = runs.at(-1);
  if (!last || !isCutOffRun(last) || last.id === session.cutOffClosedRun) return null;
  return runs.some((run) => isActiveRunStatus(run.status)) ? null : last.id;
}
