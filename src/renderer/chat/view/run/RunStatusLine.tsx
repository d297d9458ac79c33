import { useStore } from 'zustand';
import { AuthStore } from '../../../app/auth/AuthStore';
import { cn } from '../../../kit/cn';
import { formatClock, formatDuration } from '../../../kit/text/text';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { beginningOf } from '../../client/runs/ownRuns';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { AgentRun } from '../../client/runTypes';
import { activeElapsedMs, RUN_STATUS_WORDS } from './runTiming';
import { useElapsed } from './useElapsed';
import { useTeammateName } from './useTeammateName';

export interface RunStatusLineProps {
  readonly run: AgentRun;
  readonly className?: string;
}

/** Returns for whom the run waits if its request isn't shown here. */
function useAwaitedName({ id, chat_id }: AgentRun): string {
  const userId = useStore(
    ChatSessionStore,
    ({ sessions }) => beginningOf(sessions[chat_id]?.messages ?? [], id)?.user_id,
  );
  const isOwn = useStore(AuthStore, ({ user }) => !userId || user?.id === userId);
  const name = useTeammateName(userId);
  return isOwn ? 'you on another computer' : name;
}

/** Returns the first words of the line, such as "Worked for". */
function useStatusWords(run: AgentRun): string {
  const awaited = useAwaitedName(run);
  const stoppedBy = useTeammateName(run.stopped_by);
  const isOwnStop = useStore(AuthStore, ({ user }) => user?.id === run.stopped_by);
  if (isActiveRunStatus(run.status) && run.waits_elsewhere) return `Waiting for ${awaited}`;
  if (run.status === 'cancelled' && run.stopped_by) {
    return `Stopped by ${isOwnStop ? 'you' : stoppedBy} after`;
  }
  return RUN_STATUS_WORDS[run.status];
}

export function RunStatusLine({ run, className }: RunStatusLineProps) {
  const active = isActiveRunStatus(run.status);
  const words = useStatusWords(run);
  const worked = activeElapsedMs(run, useElapsed(run.started_at, active && !run.paused_since));
  if (active && run.stopping) return <span className={className}>Stopping…</span>;
  return (
    <span className={cn('whitespace-nowrap', className)}>
      {words}{' '}
      <span className="tabular-nums">
        {active ? formatClock(worked) : formatDuration(run.duration_ms ?? worked)}
      </span>
    </span>
  );
}
