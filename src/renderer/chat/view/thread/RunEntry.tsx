import { memo, useRef } from 'react';
import type { ChatMessage } from '../../../../shared/protocol/frames';
import type { AgentRun } from '../../client/runTypes';
import { ErrorNote } from '../ErrorNote';
import { mainSteps } from '../model/stepLists';
import { RunView } from '../run/RunView';
import { useRunOpen } from '../run/runOpen';
import { isUnread, useEarlierSteps, useWasNear } from '../run/useEarlierSteps';
import { AnswerActions, AssistantMessage } from './AssistantMessage';
import { FinalAnswerRow } from './FinalAnswerRow';

/** Returns everything that a run has written to the user, for a run that ended before its answer. */
function runAnswerText(run: AgentRun): string {
  const narration = mainSteps(run.steps).map((step) => (step.type === 'narration' ? step.text.trim() : ''));
  return [...narration, run.message_draft.trim()].filter(Boolean).join('\n\n');
}

export interface RunEntryProps {
  readonly chatId: string;
  readonly run: AgentRun;
  readonly hasAnswer: boolean;
  readonly collapsedAnswer: ChatMessage | null;
}

/** Shows a run together with its answer. */
export const RunEntry = memo(function RunEntry({ chatId, run, hasAnswer, collapsedAnswer }: RunEntryProps) {
  const [open, toggle] = useRunOpen(run, collapsedAnswer !== null);
  const place = useRef<HTMLDivElement>(null);
  const unread = isUnread(run);
  useEarlierSteps(chatId, run, useWasNear(place, unread) && unread);
  const isFinal = (run.status === 'failed' || run.status === 'cancelled') && !hasAnswer && !collapsedAnswer;
  return (
    <div ref={place} className="flex flex-col gap-5">
      <RunView
        chatId={chatId}
        run={run}
        open={open}
        isSwapped={isFinal || collapsedAnswer !== null}
        onToggle={toggle}
      />
      {!open && collapsedAnswer && (
        <AssistantMessage chatId={chatId} messageId={collapsedAnswer.id} content={collapsedAnswer.content} />
      )}
      {open && collapsedAnswer && (
        // The narration above already contains the answer, so only its buttons are added.
        <div className="relative -mt-5">
          <AnswerActions chatId={chatId} messageId={collapsedAnswer.id} content={collapsedAnswer.content} />
        </div>
      )}
      {run.status === 'failed' && run.error && run.steps.length === 0 && (
        <ErrorNote>{run.error.message || run.error.code}</ErrorNote>
      )}
      {isFinal && (
        <FinalAnswerRow
          chatId={chatId}
          runId={run.id}
          text={runAnswerText(run)}
          shown={open ? run.message_draft.trim() : runAnswerText(run)}
          failed={run.status === 'failed'}
        />
      )}
    </div>
  );
});
