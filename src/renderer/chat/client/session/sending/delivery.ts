import type { ChatMessage, ServiceFrame } from '../../../../../shared/protocol/frames';
import type { ChatSocket } from '../../ChatSocket';
import { learnServiceTime } from '../../serviceClock';
import type { ChatSession } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';
import { localMessageId } from '../sessionRecords';

/**
 * Time in ms that the service may take to respond on an open connection, which may be dead without being closed.
 */
const RESPONSE_TIMEOUT_MS = 20_000;

type RunStarted = Extract<ServiceFrame, { readonly type: 'run.started' }>;
type ArrivedMessage = Pick<
  RunStarted,
  'client_run_id' | 'user_message_id' | 'run_id' | 'message' | 'started_at'
>;

/** Reconnects if the service doesn't respond in time. */
export function expectResponse(socket: ChatSocket, hasResponded: () => boolean): void {
  const timer = setTimeout(() => {
    if (!hasResponded()) socket.reconnectNow();
  }, RESPONSE_TIMEOUT_MS);
  socket.connection.own(() => clearTimeout(timer));
}

/**
 * Sends the message that is on its way, if there is a connection. This is repeated on each new connection until the
 * service reports the run or refuses it, because the service begins only one run for each `client_run_id`.
 */
export function deliver(client: ChatClient, chatId: string, socket: ChatSocket): void {
  const message = client.session(chatId)?.queue.find(({ sent }) => sent);
  if (!message?.sent || !socket.isOpen) return;
  expectResponse(socket, () => client.session(chatId)?.pendingClientRunId !== message.id);
  socket.send(message.sent.frame);
}

/**
 * Replaces the local copy of a message that the service has stored. The message may come from another window, or
 * may wait in the queue since this page was reloaded.
 */
export function messageArrived(session: ChatSession, arrived: ArrivedMessage): ChatSession {
  const { client_run_id, run_id, started_at } = arrived;
  const { queue, pendingClientRunId } = session;
  const message = queue.find(({ id }) => id === client_run_id);
  if (message?.sent) learnServiceTime(message.sent.at, Date.parse(started_at));
  return {
    ...session,
    pendingClientRunId: pendingClientRunId === client_run_id ? null : pendingClientRunId,
    messages: withStored(session.messages, arrived),
    queue: message
      ? queue.filter((entry) => entry !== message).map((entry) => ({ ...entry, lastRunId: run_id }))
      : queue,
  };
}

/** Moves the message that is on its way back into the queue. */
export function withoutPending(session: ChatSession): ChatSession {
  const { pendingClientRunId, messages, queue } = session;
  if (pendingClientRunId === null) return session;
  return {
    ...session,
    pendingClientRunId: null,
    messages: messages.filter(({ id }) => id !== localMessageId(pendingClientRunId)),
    queue: queue.map(({ sent: _, ...entry }) => entry),
  };
}

/** Makes all messages that were not sent wait for the user. */
export function withAllHeld(session: ChatSession): ChatSession {
  const { queue, ...rest } = withoutPending(session);
  return { ...rest, queue: queue.map((entry) => ({ ...entry, steer: false, isHeld: true })) };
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
