import { cutOffRunId, isActiveRunStatus } from '../../client/runs/runStatus';
import { isBusy, NO_TOOLS, questionToAnswer } from '../../client/session/sessionRecords';
import type { ChatSession, ChatSessions, ComposerAttachment, QueuedMessage } from '../../client/sessionTypes';
import { runningSubagents } from '../model/liveActivity';

type ThreadSession = Pick<
  ChatSession,
  'projectId' | 'messages' | 'runs' | 'runOrder' | 'error' | 'loading' | 'messagesLoaded'
>;

/**
 * Selects what the thread shows, so that typing a message doesn't render it again. Needs a shallow
 * comparison.
 */
export function threadSelector(chatId: string) {
  return ({ sessions }: ChatSessions): ThreadSession | null => {
    const session = sessions[chatId];
    if (!session) return null;
    const { projectId, messages, runs, runOrder } = session;
    const { error, loading, messagesLoaded } = session;
    return {
      projectId,
      messages,
      runs,
      runOrder,
      error,
      loading,
      messagesLoaded,
    };
  };
}

const NO_ATTACHMENTS: readonly ComposerAttachment[] = [];
const NO_COMMANDS: readonly string[] = [];
const NO_QUEUE: readonly QueuedMessage[] = [];

/**
 * Selects what is shown below the thread, so that streamed text doesn't render it again. Needs a shallow
 * comparison.
 */
export function composerSelector(chatId: string) {
  return ({ sessions }: ChatSessions) => {
    const session = sessions[chatId];
    const run = session?.activeRunId ? session.runs[session.activeRunId] : undefined;
    return {
      draft: session?.draft ?? '',
      attachments: session?.attachments ?? NO_ATTACHMENTS,
      tools: session?.tools ?? NO_TOOLS,
      commands: session?.commands ?? NO_COMMANDS,
      sending: session?.sending ?? false,
      busy: session !== undefined && isBusy(session),
      socketStatus: session?.socketStatus ?? 'idle',
      socketReason: session?.socketInfo?.reason,
      running: run !== undefined && isActiveRunStatus(run.status),
      answering: session !== undefined && questionToAnswer(session) !== null,
      resumeError: run?.resume_error ?? null,
      /** Serialized, so that it only changes with its content. */
      workersKey: JSON.stringify(run ? runningSubagents(run) : []),
      /** Whether the last run completed with an answer. */
      hasAnswered: session?.runs[session.runOrder.at(-1) ?? '']?.status === 'completed',
      cutOffRun: session ? cutOffRunId(session) : null,
      queue: session?.queue ?? NO_QUEUE,
    } as const;
  };
}
