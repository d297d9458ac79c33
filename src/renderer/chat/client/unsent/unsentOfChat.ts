import type { ChatMessage } from '../../../../shared/protocol/frames';
import { fieldsOf, itemsOf, textOr } from '../../../../shared/read';
import type { ClaimedMessages } from '../../../../shared/records/app';
import type { ChatClient } from '../session/ChatClient';
import { toWireAttachment } from '../session/composer/attachments';
import { loadPreviews } from '../session/composer/previews';
import { unconfirmedIn } from '../session/sending/delivery';
import { localMessageId, nextMessageTime } from '../session/sessionRecords';
import type { ChatSession, ComposerContent, QueuedMessage } from '../sessionTypes';
import { claimMessages, keepMessage, messagesKey } from './keptMessages';
import { readContent, readQueued, storedContent, storedQueued } from './storedMessage';

/** What is stored on disk for a chat: the content of the composer, and messages without a confirmation. */
interface StoredChat extends ComposerContent {
  readonly queue: readonly QueuedMessage[];
  /**
   * Id or `client_run_id` of the run after which the queue is sent, or null if it waits for the user since a run
   * was stopped.
   */
  readonly queuedBehind: string | null;
  readonly starts: readonly (readonly [clientRunId: string, message: QueuedMessage])[];
}

const FIELDS = ['draft', 'attachments', 'commands', 'tools', 'queue', 'messages'] as const;

/** Stores the unsent messages of a chat on disk when they have changed. */
export function keepUnsent(client: ChatClient, session: ChatSession, before: ChatSession | undefined): void {
  const userId = client.environment.userId();
  // A new session is empty until the stored messages are restored, and must not overwrite them.
  if (!before || userId === null || FIELDS.every((field) => session[field] === before[field])) return;
  const { chatId, projectId } = session;
  const leaving = client.preparing.get(chatId);
  const starts = unconfirmedIn(client, session).map(
    ([id, { content }]) => [id, storedQueued(content)] as const,
  );
  const stored: StoredChat = {
    ...storedContent(session),
    queue: [...(leaving ? [leaving] : []), ...session.queue].map(storedQueued),
    queuedBehind:
      starts.at(-1)?.[0] ??
      // Until the history has loaded, the session has no run.
      client.seenRuns.get(chatId)?.at(-1) ??
      session.activeRunId ??
      (leaving && session.runOrder.at(-1)) ??
      null,
    starts,
  };
  const isEmpty =
    !stored.draft &&
    !Object.values(stored.tools).some(Boolean) &&
    stored.attachments.length + stored.queue.length + starts.length === 0;
  keepMessage(messagesKey(userId, projectId), chatId, isEmpty ? null : stored);
}

/**
 * Restores what was not sent when the page was closed. Messages without a confirmation are shown in the chat
 * again, and the first connection finds out whether they have arrived.
 */
export function restoreUnsent(client: ChatClient, chatId: string): Promise<void> {
  return claim(client, chatId, ({ own, left }) => {
    restore(client, chatId, own);
    for (const message of left) restore(client, chatId, message, true);
  });
}

/**
 * Shows what a window was editing that has just been closed. Its messages wait for the user, who has not seen them
 * in this window before.
 */
export function adoptUnsent(client: ChatClient, chatId: string): Promise<void> {
  return claim(client, chatId, ({ left }) => {
    if (left.length === 0) return;
    for (const message of left) restore(client, chatId, message, true);
    // A new connection finds out whether the messages have arrived.
    if (unconfirmedIn(client, client.session(chatId)).length > 0) client.sockets.get(chatId)?.reconnectNow();
  });
}

/** Resolves when the latest messages that were claimed are shown. Before that, another claim would repeat them. */
let lastClaim = Promise.resolve();

function claim(client: ChatClient, chatId: string, show: (claimed: ClaimedMessages) => void): Promise<void> {
  const { signIn } = client;
  const run = async () => {
    const userId = client.environment.userId();
    const projectId = client.session(chatId)?.projectId ?? null;
    if (userId === null || client.signIn !== signIn) return;
    const claimed = await claimMessages(messagesKey(userId, projectId), chatId);
    if (client.signIn === signIn) show(claimed);
  };
  lastClaim = lastClaim.then(run, run);
  return lastClaim;
}

/** Shows a stored message. With `isLeft`, it comes from a closed window, and nothing of it is sent automatically. */
function restore(client: ChatClient, chatId: string, message: unknown, isLeft = false): void {
  const stored = fieldsOf(message);
  const content = readContent(stored);
  const waiting = itemsOf(stored.queue).flatMap((entry) => readQueued(entry) ?? []);
  const runs = Object.values(client.session(chatId)?.runs ?? {});
  const starts = itemsOf(stored.starts).flatMap((start) => {
    const [id, sent] = itemsOf(start);
    const read = readQueued(sent);
    const hasArrived = runs.some(({ client_run_id }) => client_run_id === id);
    return typeof id === 'string' && read && !hasArrived ? [[id, read] as const] : [];
  });
  const queuedBehind = isLeft ? null : textOr(stored.queuedBehind, null);
  // Without a run to wait for, the messages must not be sent after the next one.
  const queue =
    queuedBehind === null ? waiting.map((entry) => ({ ...entry, steer: false, isHeld: true })) : waiting;
  if (queue.length > 0 && queuedBehind !== null) client.seenRuns.set(chatId, [queuedBehind]);
  for (const [id, sent] of starts) client.unconfirmed.set(id, { status: 'sent', content: sent });
  client.change(chatId, (session) => {
    // The user may already have begun to type.
    const isFree = !session.draft && session.attachments.length === 0;
    const { draft, ...others } = content;
    // The user has never sent this message.
    const displaced = { id: crypto.randomUUID(), message: draft, ...others, isHeld: true };
    const isWritten = content.draft.trim() !== '' || content.attachments.length > 0;
    return {
      // What another window has left must not replace the tools that were chosen here.
      ...(isFree && (isWritten || !isLeft) && content),
      queue: [...(!isFree && isWritten ? [displaced] : []), ...queue, ...session.queue],
      messages: [
        ...session.messages,
        ...starts.map(([id, sent]) => shown(id, sent, session, client.environment.userId())),
      ],
    };
  });
  void loadPreviews(client, chatId, content.attachments);
}

function shown(
  clientRunId: string,
  { message, attachments }: QueuedMessage,
  session: ChatSession,
  userId: string | null,
): ChatMessage {
  return {
    id: localMessageId(clientRunId),
    chat_id: session.chatId,
    user_id: userId,
    role: 'user',
    content: message,
    attachments: attachments.map(toWireAttachment),
    run_id: null,
    created_at: nextMessageTime(session),
  };
}
