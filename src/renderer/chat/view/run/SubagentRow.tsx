import { ChevronRight } from 'lucide-react';
import { useStore } from 'zustand';
import { openSubagentTab } from '../../../app/tabs/documents';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import type { SubagentStep } from '../../client/runTypes';
import { subagentSteps } from '../model/stepLists';
import { lastActivityLine } from '../model/subagentActivity';
import { AgentGlyph } from './CategoryIcon';
import { RunningIndicator } from './RunningIndicator';
import type { StepContext } from './stepContext';

const STATUS_WORDS: Readonly<Record<string, string>> = {
  running: 'Running',
  completed: 'Finished',
  failed: 'Failed',
};

export interface SubagentRowProps {
  readonly step: SubagentStep;
  readonly ctx: StepContext;
}

/** Shows a subagent of this run with its latest activity. */
export function SubagentRow({ step, ctx }: SubagentRowProps) {
  const activity = useStore(ChatSessionStore, ({ sessions }) => {
    const run = sessions[ctx.chatId]?.runs[ctx.runId];
    return run ? lastActivityLine(subagentSteps(run.steps, step.id)) : '';
  });
  return (
    <button
      type="button"
      className="group my-1 flex w-full items-center gap-3 rounded-lg border border-line bg-raised px-3 py-2 text-left shadow-sm transition-colors hover:border-line-strong"
      onClick={() => openSubagentTab({ ...ctx, subagentId: step.id, title: step.title })}
    >
      <span className="flex w-4 shrink-0 justify-center text-ink-3">
        {step.status === 'running' ? <RunningIndicator /> : <AgentGlyph className="size-4" />}
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex min-w-0 items-baseline gap-1.5">
          <span {...contentLanguage} className="truncate font-medium text-ink">
            {step.title}
          </span>
          <span className="shrink-0 text-ink-3 text-sm">
            {STATUS_WORDS[step.status] ?? 'Stopped'}
            {step.from_run_id && ' · from an earlier message'}
          </span>
        </div>
        {activity && <div className="truncate text-ink-3 text-sm">{activity}</div>}
      </div>
      <ChevronRight aria-hidden="true" className="size-3.5 shrink-0 text-ink-3 group-hover:text-ink-2" />
    </button>
  );
}
