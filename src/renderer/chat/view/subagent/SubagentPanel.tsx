import { useLayoutEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { ViewerProps } from '../../../app/tabs/viewer';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { formatClock, formatDuration } from '../../../kit/text/text';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { MAX_PROGRESS_LINES } from '../../client/runs/subagentEvents';
import type { SubagentStep } from '../../client/runTypes';
import { AnswerText } from '../markdown/AnswerText';
import { subagentSteps } from '../model/stepLists';
import { followScrollBottom } from '../run/followScrollBottom';
import { RUN_STATUS_WORDS } from '../run/runTiming';
import { useEarlierSteps } from '../run/useEarlierSteps';
import { useElapsed } from '../run/useElapsed';
import { StepGroupRow } from './StepGroupRow';

/** Shows a subagent as a document. The tab's data identifies the agent. */
export function SubagentTab({ tab: { data } }: ViewerProps) {
  const { chatId, runId, subagentId } = data ?? {};
  if (typeof chatId !== 'string' || typeof runId !== 'string' || typeof subagentId !== 'string') {
    return <Note>Agent not found</Note>;
  }
  return <SubagentPanel chatId={chatId} runId={runId} subagentId={subagentId} />;
}

export interface SubagentPanelProps {
  readonly chatId: string;
  readonly runId: string;
  readonly subagentId: string;
}

/** Shows everything that a subagent does, and updates it live. */
export function SubagentPanel({ chatId, runId, subagentId }: SubagentPanelProps) {
  const run = useStore(ChatSessionStore, ({ sessions }) => sessions[chatId]?.runs[runId]);
  const agent = run?.steps.find((step) => step.type === 'subagent' && step.id === subagentId);
  const running = agent?.type === 'subagent' && agent.status === 'running';
  const { scroller, content } = useScrollToEnd(running);
  useEarlierSteps(chatId, run, !agent);
  if (run?.history_loading && !agent) return <Note>Loading earlier steps…</Note>;
  if (!run || agent?.type !== 'subagent') return <Note>This agent is no longer available.</Note>;

  const steps = subagentSteps(run.steps, subagentId);
  const summary = agent.summary?.trim();
  return (
    <div ref={scroller} className="h-full overflow-y-auto">
      <div ref={content} className="mx-auto flex max-w-180 flex-col gap-4 px-6 py-5">
        {steps.length > 0 && (
          <AgentSteps key={agent.id} agent={agent} steps={steps} ctx={{ chatId, runId }} />
        )}
        {steps.length === 0 && agent.progress.length > 0 && <ProgressLines lines={agent.progress} />}
        {steps.length === 0 && agent.progress.length === 0 && !summary && (
          <p className="text-ink-3">
            {running ? 'Waiting for the agent to report…' : 'No activity was recorded for this agent.'}
          </p>
        )}
        {summary && <AnswerText content={summary} />}
      </div>
    </div>
  );
}

/** Statuses with words of their own. An agent with any other status counts as cancelled. */
const STATUSES = ['running', 'completed', 'failed'] as const;

function AgentSteps({
  agent: { status, started_at, finished_at },
  ...rest
}: { readonly agent: SubagentStep } & Pick<Parameters<typeof StepGroupRow>[0], 'steps' | 'ctx'>) {
  const running = status === 'running';
  const elapsed = useElapsed(started_at, running);
  const worked = finished_at === undefined ? elapsed : Math.max(0, finished_at - started_at);
  return (
    <StepGroupRow
      verb={RUN_STATUS_WORDS[STATUSES.find((known) => known === status) ?? 'cancelled']}
      time={running ? formatClock(worked) : formatDuration(worked)}
      defaultOpen={running}
      {...rest}
    />
  );
}

/** Shows what an agent has reported about its work. Some agents report nothing else. */
function ProgressLines({ lines }: { readonly lines: readonly string[] }) {
  return (
    <div className="text-ink-2">
      {lines.length >= MAX_PROGRESS_LINES && (
        <p className="mb-2 text-ink-3">The latest {MAX_PROGRESS_LINES} lines:</p>
      )}
      <ul className="selectable flex flex-col gap-1.5">
        {lines.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no ids, and texts may repeat.
          <li key={index} {...contentLanguage} className="[overflow-wrap:anywhere]">
            {line}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * Distance in pixels from the end below which the panel follows new steps. A user who has scrolled further up
 * is reading.
 */
const PINNED_PX = 80;

function useScrollToEnd(following: boolean) {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const box = scroller.current;
    if (!following || !box || !content.current) return;
    let pinned = true;
    const measure = () => {
      pinned = box.scrollHeight - box.scrollTop - box.clientHeight < PINNED_PX;
    };
    box.scrollTop = box.scrollHeight;
    box.addEventListener('scroll', measure, { passive: true });
    const stop = followScrollBottom(box, content.current, () => pinned);
    return () => {
      stop();
      box.removeEventListener('scroll', measure);
    };
  }, [following]);
  return { scroller, content };
}

function Note({ children }: { readonly children: string }) {
  return <p className="flex h-full items-center justify-center p-6 text-ink-3">{children}</p>;
}
