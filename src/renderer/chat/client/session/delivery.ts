import type { ChatMessage, RunStartFrame, ServiceFrame } from '../../../../shared/protocol/frames';
import type { ChatSocket } from '../ChatSocket';
import type { ChatSession, ComposerAttachment, QueuedMessage } from '../sessionTypes';
import { type ChatClient, reportFailure } from './ChatClient';
import { loadPreviews, releasePreviews } from './previews';
import { composerOf, EMPTY_COMPOSER, localMessageId, startOfMessage, unique } from './records';

/**
 * This module decides whether a message has arrived. It has if the service reports its run, live or in the
 * history, and it has not if the service refuses it. If the connection breaks before either, the outcome is
 * unknown, and a message that is sent again could be carried out twice. So the service gets some time to
 * report it on the next connection. Only then is the text returned to the composer, and never to the queue,
 * whose messages are sent automatically.
 */

/** Time in ms that the service may take to report a message on a working connection. */
const RESPONSE_TIMEOUT_MS = 20_000;
const ASK_AGAIN_MS = 5_000;

export interface SentMessage {
  readonly content: QueuedMessage;
  /** The frame to send. Null once it was sent: from then on the message may have arrived. */
  readonly frame: RunStartFrame | null;
  /**
   * Time in ms since 1970 at which the first connection opened after the one that the message was sent on.
   */
  readonly uncertainSince?: number;
}

type FrameOf<Type extends ServiceFrame['type']> = Extract<ServiceFrame, { readonly type: Type }>;
type Start = Pick<FrameOf<'run.started'>, 'client_run_id' | 'user_message_id' | 'run_id' | 'message'>;

/** Returns the ids of the messages in a chat that the service has not reported yet. */
export function startsOf(session: Pick<ChatSession, 'messages'> | undefined): readonly string[] {
  return (session?.messages ?? []).flatMap(({ id }) => startOfMessage(id) ?? []);
}

/**
 * Reconnects if the service doesn't respond in time, because a connection may be dead without being closed.
 * The new connection finds out what has arrived.
 */
export function expectResponse(socket: ChatSocket, hasResponded: () => boolean): void {
  const timer = setTimeout(() => {
    if (!hasResponded()) socket.reconnectNow();
  }, RESPONSE_TIMEOUT_MS);
  socket.connection.own(() => clearTimeout(timer));
}

/** Sends the messages that were not sent yet, if there is a connection. Each one is sent only once. */
export function sendStarts(client: ChatClient, chatId: string, socket: ChatSocket): void {
  for (const id of startsOf(client.session(chatId))) {
    const sent = client.unconfirmed.get(id);
    if (!sent?.frame || !socket.isOpen) continue;
    client.unconfirmed.set(id, { ...sent, frame: null });
    expectResponse(socket, () => !client.unconfirmed.has(id));
    socket.send(sent.frame);
  }
}

/**
 * Settles the unconfirmed messages on a new connection. `readHistory` resolves with whether the history is
 * complete.
 */
export function connectionOpened(
  client: ChatClient,
  chatId: string,
  { connection }: ChatSocket,
  readHistory: () => Promise<boolean>,
): void {
  const settle = async (id: string) => {
    if (!client.unconfirmed.has(id)) return;
    if (await readHistory().catch(reportFailure)) {
      returnToComposer(client, chatId, [id], 'Your message did not reach Dolva. Please send it again.');
    } else if (!connection.ended) settleIn(id, ASK_AGAIN_MS);
  };
  const settleIn = (id: string, ms: number) => {
    const timer = setTimeout(() => void settle(id), ms);
    connection.own(() => clearTimeout(timer));
  };
  for (const id of startsOf(client.session(chatId))) {
    const sent = client.unconfirmed.get(id);
    if (!sent || sent.frame) continue;
    const { uncertainSince = Date.now() } = sent;
    client.unconfirmed.set(id, { ...sent, uncertainSince });
    settleIn(id, Math.max(0, uncertainSince + RESPONSE_TIMEOUT_MS - Date.now()));
  }
}

/**
 * Moves all unconfirmed messages back into the composer, because the service refuses access to the chat and won't
 * report them.
 */
export function connectionRefused(client: ChatClient, chatId: string): void {
  const reason = 'This chat can’t be reached any more. Your message is back in the message field.';
  returnToComposer(client, chatId, startsOf(client.session(chatId)), reason);
}

/** Moves the messages that were never sent back into the composer, because the user has left the chat. */
export function connectionClosed(client: ChatClient, chatId: string): void {
  const unwritten = startsOf(client.session(chatId)).filter((id) => client.unconfirmed.get(id)?.frame);
  returnToComposer(client, chatId, unwritten);
}

/**
 * Replaces the local copy of a message that the service has stored. The message may come from another window,
 * or may have been returned to the composer before.
 */
export function messageArrived(client: ChatClient, session: ChatSession, start: Start): ChatSession {
  const { client_run_id } = start;
  const returned = client.returned.get(client_run_id);
  client.unconfirmed.delete(client_run_id);
  client.returned.delete(client_run_id);
  return {
    ...(returned ? withoutReturned(session, returned) : session),
    ...(session.pendingClientRunId === client_run_id && { pendingClientRunId: null, sending: false }),
    messages: withStored(session.messages, start),
  };
}

/**
 * Handles a message that the service has refused. If another run began first (`isBusy`), perhaps in another
 * window, the message is queued until that run ends. Otherwise it returns to the composer.
 */
export function messageRefused(
  client: ChatClient,
  session: ChatSession,
  clientRunId: string,
  isBusy: boolean,
  effects: (() => void)[],
): ChatSession {
  const sent = client.unconfirmed.get(clientRunId)?.content;
  const next = withoutStart(client, session, clientRunId);
  if (!sent) return next;
  if (isBusy) return { ...next, queue: [sent, ...next.queue] };
  effects.push(() => void loadPreviews(client, session.chatId, sent.attachments));
  return withReturned(next, sent);
}

function returnToComposer(
  client: ChatClient,
  chatId: string,
  clientRunIds: readonly string[],
  reason?: string,
): void {
  for (const id of clientRunIds) {
    const session = client.latest(chatId);
    if (!session || !startsOf(session).includes(id)) continue;
    const sent = client.unconfirmed.get(id)?.content;
    const next = withoutStart(client, session, id);
    client.write(sent ? withReturned(next, sent) : next);
    if (!sent) continue;
    client.returned.set(id, sent);
    void loadPreviews(client, chatId, sent.attachments);
    if (reason) client.environment.toast.error(reason);
  }
}

function withoutStart(client: ChatClient, session: ChatSession, clientRunId: string): ChatSession {
  client.unconfirmed.delete(clientRunId);
  return {
    ...session,
    ...(session.pendingClientRunId === clientRunId && { pendingClientRunId: null, sending: false }),
    messages: session.messages.filter(({ id }) => id !== localMessageId(clientRunId)),
  };
}

/**
 * Puts a returned message above the text that the user has typed since, so that typing continues at the end.
 */
function withReturned(session: ChatSession, sent: QueuedMessage): ChatSession {
  if (!session.draft.trim() && session.attachments.length === 0) return { ...session, ...composerOf(sent) };
  return {
    ...session,
    draft: [sent.message, session.draft].filter((text) => text.trim()).join('\n\n'),
    attachments: [...session.attachments, ...sent.attachments],
    commands: unique([...session.commands, ...sent.commands]),
    tools: {
      web_search: session.tools.web_search || sent.tools.web_search,
      computer_use: session.tools.computer_use || sent.tools.computer_use,
      image_generation: session.tools.image_generation || sent.tools.image_generation,
    },
  };
}

/** Removes a returned message from the composer, unless the user has changed its text. */
function withoutReturned(session: ChatSession, returned: QueuedMessage): ChatSession {
  const { draft } = session;
  const beginning = returned.message && `${returned.message}\n\n`;
  const isAll = draft.trim() === returned.message;
  if (!isAll && !draft.startsWith(beginning)) return session;
  const isReturned = ({ id }: ComposerAttachment) =>
    returned.attachments.some((attachment) => attachment.id === id);
  releasePreviews(session.attachments.filter(isReturned));
  const attachments = session.attachments.filter((attachment) => !isReturned(attachment));
  if (isAll) return { ...session, ...EMPTY_COMPOSER, attachments };
  return { ...session, draft: draft.slice(beginning.length), attachments };
}

function withStored(
  messages: readonly ChatMessage[],
  { client_run_id, user_message_id, run_id, message }: Start,
): readonly ChatMessage[] {
  const localId = localMessageId(client_run_id);
  const others = messages.filter(({ id }) => id !== localId);
  if (others.some(({ id }) => id === user_message_id)) return others;
  if (others.length === messages.length) return message ? [...messages, { ...message, run_id }] : messages;
  return messages.map((local) => (local.id === localId ? { ...local, id: user_message_id, run_id } : local));
}
