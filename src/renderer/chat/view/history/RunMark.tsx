import { useStore } from 'zustand';
import { cn } from '../../../kit/cn';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { isActiveRunStatus } from '../../client/runs/runStatus';

export interface RunMarkProps {
  readonly chatId: string | null;
  readonly className?: string;
}

/**
 * Shows a dot beside a chat's name while the agent works there. It stops pulsing while the agent waits for
 * the user.
 */
export function RunMark({ chatId, className }: RunMarkProps) {
  const status = useStore(ChatSessionStore, ({ sessions }) => {
    const session = chatId ? sessions[chatId] : undefined;
    return session?.activeRunId ? session.runs[session.activeRunId]?.status : undefined;
  });
  if (!status || !isActiveRunStatus(status)) return null;
  const waiting = status === 'waiting_user';
  return (
    <span
      role="img"
      aria-label={waiting ? 'Waiting for you' : 'Running'}
      className={cn(
        'size-1.5 shrink-0 rounded-full bg-accent',
        waiting ? 'ring-2 ring-accent/40' : 'animate-pulse',
        className,
      )}
    />
  );
}
