import { compareText } from '../../../../shared/compareText';
import type { ChatMessage } from '../../../../shared/protocol/frames';
import { answerAfterNarration } from '../../client/runs/narration';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { AgentRun, RunStep } from '../../client/runTypes';
import { clientRunIdOf } from '../../client/session/sessionRecords';
import type { ChatSession } from '../../client/sessionTypes';
import { perStepList } from './stepLists';

export type TranscriptEntry =
  | { readonly kind: 'user'; readonly key: string; readonly ts: string; readonly message: ChatMessage }
  | {
      readonly kind: 'assistant';
      readonly key: string;
      readonly ts: string;
      readonly message: ChatMessage;
      /** The part of the message that the narration of its run doesn't contain. */
      readonly text: string;
    }
  | RunTranscriptEntry
  /** The answer that a run is writing. */
  | { readonly kind: 'draft'; readonly key: string; readonly ts: string; readonly text: string }
  | { readonly kind: 'pending'; readonly key: string; readonly ts: string };

export interface RunTranscriptEntry {
  readonly kind: 'run';
  readonly key: string;
  readonly ts: string;
  readonly run: AgentRun;
  readonly hasAnswer: boolean;
  /** An answer that the run's narration already contains. It is only shown while the run is collapsed. */
  readonly collapsedAnswer: ChatMessage | null;
}

export type TranscriptSource = Pick<ChatSession, 'messages' | 'runs' | 'runOrder'>;

/** Order of entries with the same time: the question, the work, the answer. */
const ORDER: Readonly<Record<TranscriptEntry['kind'], number>> = {
  user: 0,
  run: 1,
  pending: 1,
  assistant: 2,
  draft: 2,
};

/**
 * Returns the key of a run's first answer and of its draft. They share it so that the draft's elements become
 * the answer: the text keeps its position, and what the user has selected in it stays selected.
 */
const answerKey = (runId: string): string => `a-${runId}`;

const NO_STEPS: readonly RunStep[] = [];

const visibleTexts = perStepList(() => new Map<string, string>());

function visibleAnswer(content: string, steps: readonly RunStep[]): string {
  if (steps.length === 0) return content.trim();
  const known = visibleTexts(steps);
  const text = known.get(content) ?? answerAfterNarration(content, steps);
  known.set(content, text);
  return text;
}

/** Whether the narration of a run already contains the whole answer. */
function answerCoveredByNarration(content: string, steps: readonly RunStep[]): boolean {
  return (
    content.trim() !== '' &&
    steps.some((step) => step.type === 'narration' && step.text.trim() !== '') &&
    visibleAnswer(content, steps) === ''
  );
}

/** Returns everything that the thread of a chat shows, in order. */
export function transcriptItems(session: TranscriptSource): readonly TranscriptEntry[] {
  const entries: TranscriptEntry[] = [];
  const answerIds = new Set<string>();
  const firstAnswers = new Map<string, ChatMessage>();

  for (const message of session.messages) {
    const run = message.run_id ? session.runs[message.run_id] : undefined;
    const place = { key: `m-${message.id}`, ts: run?.started_at ?? message.created_at, message };
    if (message.role !== 'assistant') {
      entries.push({ kind: 'user', ...place });
      continue;
    }
    answerIds.add(message.id);
    if (message.run_id && !firstAnswers.has(message.run_id)) {
      firstAnswers.set(message.run_id, message);
      place.key = answerKey(message.run_id);
    }
    const text = visibleAnswer(message.content, run?.steps ?? NO_STEPS);
    if (text) entries.push({ kind: 'assistant', ...place, text });
  }

  for (const id of session.runOrder) {
    const run = session.runs[id];
    if (!run) continue;
    const answer = firstAnswers.get(id);
    const covered = answer !== undefined && answerCoveredByNarration(answer.content, run.steps);
    const hasAnswer = run.assistant_message_id !== undefined && answerIds.has(run.assistant_message_id);
    const ts = run.started_at;
    if (isActiveRunStatus(run.status) && !hasAnswer && run.message_draft.trim()) {
      const key = answer ? `draft-${id}` : answerKey(id);
      entries.push({ kind: 'draft', key, ts, text: run.message_draft });
    }
    entries.push({
      kind: 'run',
      key: `r-${id}`,
      ts,
      run,
      hasAnswer,
      collapsedAnswer: covered ? answer : null,
    });
  }

  // Without this entry, a message that waits for a connection would look as if it had been sent.
  const unconfirmed = session.messages.findLast(({ id }) => clientRunIdOf(id) !== null);
  if (unconfirmed) entries.push({ kind: 'pending', key: `pending-${unconfirmed.id}`, ts: '9999' });

  return entries.sort((a, b) => compareText(a.ts, b.ts) || ORDER[a.kind] - ORDER[b.kind]);
}
