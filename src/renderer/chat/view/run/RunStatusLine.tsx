import { cn } from '../../../kit/cn';
import { formatClock, formatDuration } from '../../../kit/text';
import { isActiveRunStatus } from '../../client/runs';
import type { AgentRun } from '../../client/runTypes';
import { activeElapsedMs, RUN_STATUS_WORDS } from './runTiming';
import { useElapsed } from './useElapsed';

export interface RunStatusLineProps {
  readonly run: AgentRun;
  readonly className?: string;
}

export function RunStatusLine({ run, className }: RunStatusLineProps) {
  const active = isActiveRunStatus(run.status);
  const worked = activeElapsedMs(run, useElapsed(run.started_at, active && !run.paused_since));
  if (active && run.stopping) return <span className={className}>Stopping…</span>;
  return (
    <span className={cn('whitespace-nowrap', className)}>
      {RUN_STATUS_WORDS[run.status]}{' '}
      <span className="tabular-nums">
        {active ? formatClock(worked) : formatDuration(run.duration_ms ?? worked)}
      </span>
    </span>
  );
}
