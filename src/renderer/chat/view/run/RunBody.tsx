import { memo, useMemo } from 'react';
import type { AgentRun } from '../../client/runTypes';
import { GateCard } from '../gates/GateCard';
import { isWaitingForSubagents, openSubagentGates, showsThinking } from '../model/liveActivity';
import { lacksBeginning, mainSteps } from '../model/stepLists';
import { AgentGlyph } from './CategoryIcon';
import { StepList } from './StepList';
import { useEarlierSteps } from './useEarlierSteps';
import './run.css';

export interface RunBodyProps {
  readonly chatId: string;
  readonly run: AgentRun;
}

export const RunBody = memo(function RunBody({ chatId, run }: RunBodyProps) {
  const ctx = useMemo(() => ({ chatId, runId: run.id }), [chatId, run.id]);
  const waiting = isWaitingForSubagents(run);
  useEarlierSteps(chatId, run, lacksBeginning(run.steps));
  return (
    <div className="run-body">
      {(run.history_has_more || run.history_loading) && (
        // Has the same height while it is empty, so that nothing moves when loading begins.
        <div data-history-sentinel data-run-id={run.id} className="h-4 text-ink-3 text-sm">
          {run.history_loading && 'Loading earlier steps…'}
        </div>
      )}
      <StepList steps={mainSteps(run.steps)} ctx={ctx} />
      {openSubagentGates(run).map(({ gate, agent }) => (
        <div key={`${gate.type}-${gate.id}`} className="row-in pt-3">
          <p className="-mb-0.5 flex items-center gap-1.5 text-ink-3 text-sm">
            <AgentGlyph className="size-3.5 shrink-0" />
            <span className="truncate">{agent}</span>
          </p>
          <GateCard step={gate} ctx={ctx} />
        </div>
      ))}
      {(waiting || showsThinking(run)) && (
        <div className="flex min-h-row items-center text-md">
          <ShimmerText>{waiting ? 'Waiting for agent' : 'Thinking'}</ShimmerText>
        </div>
      )}
    </div>
  );
});

/** Shows a line of text with an animation while work is in progress. */
function ShimmerText({ children }: { readonly children: string }) {
  return (
    <span className="shimmer-text">
      <span>{children}</span>
      <span aria-hidden="true" className="shimmer-band">
        <span>{children}</span>
      </span>
    </span>
  );
}
