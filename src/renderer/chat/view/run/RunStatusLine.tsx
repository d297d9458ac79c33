import { useStore } from 'zustand';
import { AuthStore } from '../../../app/auth/AuthStore';
import { ProjectMembersStore } from '../../../app/projects/ProjectMembersStore';
import { cn } from '../../../kit/cn';
import { formatClock, formatDuration } from '../../../kit/text/text';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { beginningOf } from '../../client/runs/ownRuns';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { AgentRun } from '../../client/runTypes';
import { activeElapsedMs, RUN_STATUS_WORDS } from './runTiming';
import { useElapsed } from './useElapsed';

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
  const person = useStore(ProjectMembersStore, ({ people }) => people[userId ?? '']);
  return isOwn ? 'you on another computer' : person?.full_name || person?.email || 'a teammate';
}

export function RunStatusLine({ run, className }: RunStatusLineProps) {
  const active = isActiveRunStatus(run.status);
  const awaited = useAwaitedName(run);
  const worked = activeElapsedMs(run, useElapsed(run.started_at, active && !run.paused_since));
  if (active && run.stopping) return <span className={className}>Stopping…</span>;
  return (
    <span className={cn('whitespace-nowrap', className)}>
      {active && run.waits_elsewhere ? `Waiting for ${awaited}` : RUN_STATUS_WORDS[run.status]}{' '}
      <span className="tabular-nums">
        {active ? formatClock(worked) : formatDuration(run.duration_ms ?? worked)}
      </span>
    </span>
  );
}
