import { memo, useMemo } from 'react';
import type { AgentRun } from '../../client/runTypes';
import { isWaitingForSubagents, showsThinking } from '../model/liveActivity';
import { mainSteps } from '../model/stepLists';
import { ShimmerText } from './ShimmerText';
import { StepList } from './StepList';
import './run.css';

export interface RunBodyProps {
  readonly chatId: string;
  readonly run: AgentRun;
}

export const RunBody = memo(function RunBody({ chatId, run }: RunBodyProps) {
  const ctx = useMemo(() => ({ chatId, runId: run.id }), [chatId, run.id]);
  const waiting = isWaitingForSubagents(run);
  return (
    <div className="run-body">
      {(run.history_has_more || run.history_loading) && (
        // As high while it is empty, so that nothing moves when a load begins.
        <div data-history-sentinel data-run-id={run.id} className="h-4 text-ink-3 text-sm">
          {run.history_loading && 'Loading earlier steps…'}
        </div>
      )}
      <StepList steps={mainSteps(run.steps)} ctx={ctx} />
      {(waiting || showsThinking(run)) && (
        <div className="flex min-h-row items-center text-md">
          <ShimmerText>{waiting ? 'Waiting for agent' : 'Thinking'}</ShimmerText>
        </div>
      )}
    </div>
  );
});
