import type { ChatMessage, RunStartFrame, ServiceFrame } from '../../../../../shared/protocol/frames';
import type { ChatSocket } from '../../ChatSocket';
import { learnServiceTime } from '../../serviceClock';
import type { ChatSession, QueuedMessage } from '../../sessionTypes';
import { type ChatClient, reportFailure } from '../ChatClient';
import { loadPreviews } from '../composer/previews';
import { clientRunIdOf, localMessageId } from '../sessionRecords';
import { withoutReturned, withReturned } from './returnedMessages';

/**
 * This module decides whether a message has arrived. It has if the service reports its run, live or in the
 * history, and it has not if the service refuses it. If the connection breaks before either, the outcome is
 * uncertain, and a message that is sent again could be carried out twice. So the service gets some time to
 * report it on the next connection. Only then is the text returned to the composer, and never to the queue,
 * whose messages are sent automatically.
 */

/** A message that the service has neither reported nor refused. */
export type UnconfirmedMessage = { readonly content: QueuedMessage } & DeliveryState;

type DeliveryState =
  /** The message waits for a connection. */
  | { readonly status: 'waiting'; readonly frame: RunStartFrame }
  /**
   * The message was sent on the current connection at this time in ms since 1970, or before the page was
   * reloaded, without a time.
   */
  | { readonly status: 'sent'; readonly at?: number }
  /**
   * Another connection has opened since, at this time in ms since 1970, and the message may have been lost.
   */
  | { readonly status: 'uncertain'; readonly since: number };

/** Time in ms that the service may take to report a message on a working connection. */
const RESPONSE_TIMEOUT_MS = 20_000;
const ASK_AGAIN_MS = 5_000;

type RunStarted = Extract<ServiceFrame, { readonly type: 'run.started' }>;
type ArrivedMessage = Pick<
  RunStarted,
  'client_run_id' | 'user_message_id' | 'run_id' | 'message' | 'started_at'
>;

/** Returns the messages of a chat that are not confirmed, with the `client_run_id` of each. */
export function unconfirmedIn(
  client: ChatClient,
  session: Pick<ChatSession, 'messages'> | undefined,
): readonly (readonly [clientRunId: string, message: UnconfirmedMessage])[] {
  return (session?.messages ?? []).flatMap(({ id }) => {
    const clientRunId = clientRunIdOf(id);
    const message = clientRunId === null ? undefined : client.unconfirmed.get(clientRunId);
    return clientRunId !== null && message ? [[clientRunId, message] as const] : [];
  });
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

/** Sends the messages that wait for a connection, if there is one. */
export function sendWaiting(client: ChatClient, chatId: string, socket: ChatSocket): void {
  for (const [id] of unconfirmedIn(client, client.session(chatId))) {
    sendIfWaiting(client, chatId, id, socket);
  }
}

/** Sends a message if it waits for a connection and there is one. Each message is sent only once. */
export function sendIfWaiting(
  client: ChatClient,
  chatId: string,
  clientRunId: string,
  socket: ChatSocket,
): void {
  const message = client.unconfirmed.get(clientRunId);
  if (message?.status !== 'waiting' || !socket.isOpen) return;
  client.unconfirmed.set(clientRunId, { status: 'sent', at: Date.now(), content: message.content });
  // While the history is incomplete, the run of this message must not look like one that others have begun.
  const seen = client.seenRuns.get(chatId);
  if (seen) client.seenRuns.set(chatId, [...seen, clientRunId]);
  expectResponse(socket, () => !client.unconfirmed.has(clientRunId));
  socket.send(message.frame);
}

/**
 * Finds out on a new connection whether the messages sent before it have arrived. `readHistory` resolves with
 * whether the history is complete.
 */
export function connectionOpened(
  client: ChatClient,
  chatId: string,
  { connection }: ChatSocket,
  readHistory: () => Promise<boolean>,
): void {
  let isReported = false;
  const settle = async (id: string) => {
    if (!client.unconfirmed.has(id)) return;
    if (await readHistory().catch(reportFailure)) {
      returnToComposer(client, chatId, [id], 'Your message did not reach Dolva. Please send it again.');
    } else if (!connection.ended) {
      if (!isReported && client.unconfirmed.has(id)) {
        client.environment.toast.message(
          'It is not known yet whether your message has arrived. Dolva keeps asking.',
        );
        isReported = true;
      }
      settleIn(id, ASK_AGAIN_MS);
    }
  };
  const settleIn = (id: string, ms: number) => {
    const timer = setTimeout(() => void settle(id), ms);
    connection.own(() => clearTimeout(timer));
  };
  // The latest message returns first, because each is placed above the text in the composer.
  for (const [id, message] of unconfirmedIn(client, client.session(chatId)).toReversed()) {
    if (message.status === 'waiting') continue;
    const since = message.status === 'uncertain' ? message.since : Date.now();
    client.unconfirmed.set(id, { status: 'uncertain', since, content: message.content });
    settleIn(id, Math.max(0, since + RESPONSE_TIMEOUT_MS - Date.now()));
  }
}

/**
 * Moves all unconfirmed messages back into the composer, because the service refuses access to the chat and
 * won't report them.
 */
export function connectionRefused(client: ChatClient, chatId: string): void {
  const ids = unconfirmedIn(client, client.session(chatId)).map(([id]) => id);
  const reason = 'This chat can’t be reached any more. Your message is back in the message field.';
  returnToComposer(client, chatId, ids, reason);
}

/** Moves the messages that were never sent back into the composer, because the user has left the chat. */
export function connectionClosed(client: ChatClient, chatId: string): void {
  const waiting = unconfirmedIn(client, client.session(chatId)).filter(
    ([, { status }]) => status === 'waiting',
  );
  returnToComposer(
    client,
    chatId,
    waiting.map(([id]) => id),
  );
}

/**
 * Replaces the local copy of a message that the service has stored. The message may come from another window,
 * or may have been returned to the composer before.
 */
export function messageArrived(
  client: ChatClient,
  session: ChatSession,
  arrived: ArrivedMessage,
): ChatSession {
  const { client_run_id } = arrived;
  const returned = client.returned.get(client_run_id);
  const sent = client.unconfirmed.get(client_run_id);
  // A message from before a reconnection may have been answered long ago.
  if (sent?.status === 'sent' && sent.at) learnServiceTime(sent.at, Date.parse(arrived.started_at));
  client.unconfirmed.delete(client_run_id);
  client.returned.delete(client_run_id);
  return {
    ...settled(returned ? withoutReturned(session, returned) : session, client_run_id),
    messages: withStored(session.messages, arrived),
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
  const refused = client.unconfirmed.get(clientRunId)?.content;
  const next = withoutUnconfirmed(client, session, clientRunId);
  if (!refused) return next;
  if (isBusy) {
    // The run in the way is ending, or is unknown here. Its end won't be reported, so a new connection asks for it.
    const isEnding = next.activeRunId === null;
    if (isEnding) effects.push(() => reconnectSoon(client, session.chatId));
    // The user has sent the message after that run, so it is also sent if the run was stopped or has failed.
    return {
      ...next,
      queue: [{ ...refused, ...(isEnding && { steer: true }), isHeld: false }, ...next.queue],
    };
  }
  effects.push(() => void loadPreviews(client, session.chatId, refused.attachments));
  return withReturned(next, refused);
}

function reconnectSoon(client: ChatClient, chatId: string): void {
  const socket = client.sockets.get(chatId);
  const timer = setTimeout(() => socket?.reconnectNow(), ASK_AGAIN_MS);
  socket?.connection.own(() => clearTimeout(timer));
}

function returnToComposer(
  client: ChatClient,
  chatId: string,
  clientRunIds: readonly string[],
  reason?: string,
): void {
  for (const id of clientRunIds.toReversed()) {
    // Applies the frames that have arrived, which may confirm the message.
    const session = client.latest(chatId);
    const content = client.unconfirmed.get(id)?.content;
    if (!session || !content) continue;
    client.write(withReturned(withoutUnconfirmed(client, session, id), content));
    client.returned.set(id, content);
    void loadPreviews(client, chatId, content.attachments);
    if (reason) client.environment.toast.error(reason);
  }
}

/** Removes a message from the chat, because it is in the composer or the queue again. */
export function withoutUnconfirmed(
  client: ChatClient,
  session: ChatSession,
  clientRunId: string,
): ChatSession {
  client.unconfirmed.delete(clientRunId);
  return {
    ...settled(session, clientRunId),
    messages: session.messages.filter(({ id }) => id !== localMessageId(clientRunId)),
  };
}

/** Lets the user send the next message, if the session was waiting for this one. */
function settled(session: ChatSession, clientRunId: string): ChatSession {
  return session.pendingClientRunId === clientRunId
    ? { ...session, pendingClientRunId: null, sending: false }
    : session;
}

function withStored(
  messages: readonly ChatMessage[],
  { client_run_id, user_message_id, run_id, message }: ArrivedMessage,
): readonly ChatMessage[] {
  const localId = localMessageId(client_run_id);
  const others = messages.filter(({ id }) => id !== localId);
  if (others.some(({ id }) => id === user_message_id)) return others;
  if (others.length === messages.length) return message ? [...messages, { ...message, run_id }] : messages;
  return messages.map((local) => (local.id === localId ? { ...local, id: user_message_id, run_id } : local));
}
