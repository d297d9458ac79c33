import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { AgentRun } from '../../client/runTypes';

function announcementOf({ status }: AgentRun): string {
  if (status === 'waiting_user') return 'Dolva is waiting for you';
  if (status === 'failed') return 'Dolva could not finish';
  if (status === 'cancelled') return 'Dolva has stopped';
  return isActiveRunStatus(status) ? 'Dolva is working' : 'Dolva has finished';
}

/** Announces the agent's status to screen readers in a few words. The streamed text would be too much. */
export function RunAnnouncer({ run }: { readonly run: AgentRun | undefined }) {
  return (
    <span role="status" className="sr-only">
      {run && announcementOf(run)}
    </span>
  );
}
