import { fieldsOf, itemsOf } from '../../../../shared/read';
import type { ClaimedMessages } from '../../../../shared/records/app';
import type { ChatClient } from '../session/ChatClient';
import { loadPreviews } from '../session/composer/previews';
import type { ChatSession } from '../sessionTypes';
import { claimMessages, keepMessage, messagesKey } from './keptMessages';
import { readContent, readQueued, storedContent, storedQueued } from './storedMessage';

const FIELDS = ['draft', 'attachments', 'commands', 'tools', 'queue'] as const;

/** Stores the unsent messages of a chat on disk when they have changed. */
export function keepUnsent(client: ChatClient, session: ChatSession, before: ChatSession | undefined): void {
  const userId = client.environment.userId();
  // A new session is empty until the stored messages are restored, and must not overwrite them.
  if (!before || userId === null || FIELDS.every((field) => session[field] === before[field])) return;
  const { chatId, projectId } = session;
  const stored = { ...storedContent(session), queue: session.queue.map(storedQueued) };
  const isEmpty =
    !stored.draft &&
    !Object.values(stored.tools).some(Boolean) &&
    stored.attachments.length + stored.queue.length === 0;
  keepMessage(messagesKey(userId, projectId), chatId, isEmpty ? null : stored);
}

/**
 * Restores what was not sent when the page was closed. Messages that have arrived leave the queue when the history
 * loads.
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
    for (const message of left) restore(client, chatId, message, true);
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
  const runs = Object.values(client.session(chatId)?.runs ?? {});
  const queue = itemsOf(stored.queue)
    .flatMap((entry) => readQueued(entry) ?? [])
    .filter(({ id }) => !runs.some(({ client_run_id }) => client_run_id === id))
    .map((entry) => (isLeft ? { ...entry, steer: false, isHeld: true } : entry));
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
    };
  });
  void loadPreviews(client, chatId, content.attachments);
}
