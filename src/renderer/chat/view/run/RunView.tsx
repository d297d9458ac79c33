import { ChevronRight } from 'lucide-react';
import { useRef } from 'react';
import { showRunCostFlag } from '../../../app/settings/buildFlags';
import { cn } from '../../../kit/cn';
import { isActiveRunStatus, isCutOffRun } from '../../client/runs/runStatus';
import type { AgentRun } from '../../client/runTypes';
import { ErrorNote } from '../ErrorNote';
import { mainSteps } from '../model/stepLists';
import { Reveal } from '../Reveal';
import { RunBody } from './RunBody';
import { RunCost } from './RunCost';
import { RunStatusLine } from './RunStatusLine';

export interface RunViewProps {
  readonly chatId: string;
  readonly run: AgentRun;
  /** Whether the steps are shown. */
  readonly open: boolean;
  /** Whether the text of hidden steps is shown below the run instead. */
  readonly isSwapped: boolean;
  readonly onToggle: () => void;
}

export function RunView({ chatId, run, open, isSwapped, onToggle }: RunViewProps) {
  const active = isActiveRunStatus(run.status);
  const opens =
    active || run.history_has_more === true || mainSteps(run.steps).some((step) => step.type !== 'reasoning');
  const wasActive = useRef(active);
  // The line of a run that the user saw at work stays without steps, too: its answer must not move up.
  if (!active && !wasActive.current && run.steps.length === 0 && !run.reasoning_draft) return null;
  return (
    <div>
      <button
        type="button"
        disabled={!opens}
        aria-expanded={opens ? open : undefined}
        className="-mx-1.5 -my-1 flex items-center gap-1 rounded-sm px-1.5 py-1 text-base text-ink-3 enabled:hover:text-ink-2"
        onClick={onToggle}
      >
        <RunStatusLine run={run} />
        {opens && <ChevronRight className={cn('size-3.5 transition-[rotate]', open && 'rotate-90')} />}
      </button>
      {showRunCostFlag && <RunCost run={run} />}
      {/* The offer to continue mentions a lost connection. `RunEntry` shows the error of a run without steps, whose
          view may be hidden. */}
      {run.status === 'failed' && run.error && run.steps.length > 0 && !isCutOffRun(run) && (
        <ErrorNote className="mt-1">
          {run.error.message} {run.error.code && <code className="font-mono text-xs">{run.error.code}</code>}
        </ErrorNote>
      )}
      <Reveal open={open && opens} isInstant={isSwapped}>
        <RunBody chatId={chatId} run={run} />
      </Reveal>
    </div>
  );
}
