import type { ToolSwitches } from '../../../../shared/protocol/frames';
import { isOpenGate } from '../runs/gates';
import { runOrderOf } from '../runs/newRun';
import { isActiveRunStatus } from '../runs/runStatus';
import type { AgentRun, QuestionStep } from '../runTypes';
import { serviceNow } from '../serviceClock';
import type { ChatSession, ComposerContent, QueuedMessage } from '../sessionTypes';

export const NO_TOOLS: ToolSwitches = { web_search: false, computer_use: false, image_generation: false };

export const EMPTY_COMPOSER: ComposerContent = { draft: '', attachments: [], commands: [], tools: NO_TOOLS };

/** Returns the content of a queued message for the composer. */
export function composerOf({ message, attachments, commands, tools }: QueuedMessage): ComposerContent {
  return { draft: message, attachments, commands, tools };
}

/**
 * Returns the question of the active run that the message in the composer answers, or null if the message has to
 * wait: several questions may be open, and an answer is only text.
 */
export function questionToAnswer({
  runs,
  activeRunId,
  attachments,
  commands,
}: Pick<ChatSession, 'runs' | 'activeRunId' | 'attachments' | 'commands'>): QuestionStep | null {
  const run = runs[activeRunId ?? ''];
  if (!run || run.stopping || attachments.length > 0 || commands.length > 0) return null;
  const open = run.steps.filter(isOpenGate).filter((step) => step.type === 'question');
  const [question] = open;
  return open.length === 1 && question && question.questions.length <= 1 ? question : null;
}

/**
 * Keeps the queued messages from being sent automatically after the run was stopped, unless one of them replaces
 * that run.
 */
export function withHeldQueue({ queue }: ChatSession): Pick<ChatSession, 'queue'> {
  if (queue.some(({ steer }) => steer) || queue.every(({ isHeld }) => isHeld)) return { queue };
  return { queue: queue.map((entry) => ({ ...entry, isHeld: true })) };
}

/** Whether the next message has to wait in the queue. */
export function isBusy({ activeRunId, pendingClientRunId, sending }: ChatSession): boolean {
  return activeRunId !== null || pendingClientRunId !== null || sending;
}

export function newChatSession(chatId: string, projectId: string | null): ChatSession {
  return {
    chatId,
    projectId,
    messages: [],
    messagesLoaded: false,
    loading: false,
    error: null,
    runs: {},
    runOrder: [],
    activeRunId: null,
    pendingClientRunId: null,
    socketStatus: 'idle',
    socketInfo: null,
    ...EMPTY_COMPOSER,
    sending: false,
    queue: [],
    workspace: null,
    cutOffClosedRun: null,
  };
}

export function withRun(session: ChatSession, run: AgentRun): ChatSession {
  const runs = { ...session.runs, [run.id]: run };
  const isActive = isActiveRunStatus(run.status);
  return {
    ...session,
    runs,
    runOrder: run.id in session.runs ? session.runOrder : runOrderOf(runs),
    activeRunId: isActive ? run.id : session.activeRunId === run.id ? null : session.activeRunId,
  };
}

/**
 * Returns the current time, or a later one that follows everything in the chat. The chat is sorted by time, and
 * the difference between the clocks of this computer and the service is only learned from a response.
 */
export function nextMessageTime({ messages, runs }: Pick<ChatSession, 'messages' | 'runs'>): string {
  const times = [
    ...messages.map(({ created_at }) => created_at),
    ...Object.values(runs).map(({ started_at }) => started_at),
  ];
  const latest = times.map(Date.parse).filter(Number.isFinite);
  return new Date(latest.reduce((after, time) => Math.max(after, time + 1), serviceNow())).toISOString();
}

/** Returns the id that a message has until the service has stored it. */
export function localMessageId(clientRunId: string): string {
  return `local-${clientRunId}`;
}

/** Returns the `client_run_id` with which an unconfirmed message was sent, or null for a stored message. */
export function clientRunIdOf(id: string): string | null {
  const prefix = localMessageId('');
  return id.startsWith(prefix) ? id.slice(prefix.length) : null;
}

export function unique<Value>(values: readonly Value[]): readonly Value[] {
  return [...new Set(values)];
}
