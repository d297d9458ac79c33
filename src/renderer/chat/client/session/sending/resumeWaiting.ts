import type { ChatSocket } from '../../ChatSocket';
import { isFinishedRunStatus } from '../../runs/runStatus';
import type { ChatSession } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';
import { withHeldQueue } from '../sessionRecords';
import { sendWaiting, unconfirmedIn, withoutUnconfirmed } from './delivery';

/**
 * This module decides what happens to messages that wait for a run or for a connection. While a page has no
 * connection, for example on a sleeping laptop, the chat may go on without it, and the user may write the same
 * message again on another computer. So waiting messages are only sent if the chat is still as the user saw it.
 */

/** Remembers which runs the user has seen in a chat. Called when the chat has no connection. */
export function rememberSeenRuns(client: ChatClient, chatId: string): void {
  const session = client.latest(chatId);
  if (!session || client.seenRuns.has(chatId)) return;
  const sent = unconfirmedIn(client, session).filter(([, { status }]) => status !== 'waiting');
  client.seenRuns.set(chatId, [...session.runOrder.slice(-1), ...sent.map(([id]) => id)]);
}

/**
 * Sends the waiting messages of a chat. Called when the list of runs was loaded on a new connection. If the chat
 * has gone on in the meantime, holds the messages back, and the user decides.
 */
export function resumeWaiting(client: ChatClient, chatId: string, socket: ChatSocket): void {
  const seen = client.seenRuns.get(chatId);
  const session = client.latest(chatId);
  if (!seen || !session) return;
  client.seenRuns.delete(chatId);
  const last = session.runs[session.runOrder.at(-1) ?? ''];
  if (last && !seen.includes(last.id) && !seen.includes(last.client_run_id ?? '')) {
    client.missedRuns.set(chatId, last.id);
    holdWaiting(client, session, 'the chat has gone on since');
    return;
  }
  // The message before the queue may have been lost.
  const isUncertain = (id: string) => client.unconfirmed.get(id)?.status === 'uncertain';
  if (seen.some(isUncertain)) client.change(chatId, withHeldQueue);
  sendWaiting(client, chatId, socket);
  // The run before the queue may have ended without a connection.
  if (last && isFinishedRunStatus(last.status)) client.runEnded.emit(chatId, last);
}

/** Holds the waiting messages back if the list of runs can't be loaded. The user decides whether to send them. */
export function giveUpWaiting(client: ChatClient, chatId: string): void {
  const session = client.latest(chatId);
  if (session && client.seenRuns.delete(chatId))
    holdWaiting(client, session, 'Dolva can’t load what has happened in this chat since');
}

/** Keeps all waiting messages from being sent automatically, and tells the user why. Does nothing without any. */
function holdWaiting(client: ChatClient, session: ChatSession, reason: string): void {
  const unsent = unconfirmedIn(client, session).filter(([, { status }]) => status === 'waiting');
  if (unsent.length === 0 && session.queue.every(({ isHeld }) => isHeld)) return;
  const queue = [...session.queue, ...unsent.map(([, { content }]) => content)];
  client.write({
    ...unsent.reduce((next, [id]) => withoutUnconfirmed(client, next, id), session),
    queue: queue.map((entry) => ({ ...entry, steer: false, isHeld: true })),
  });
  client.environment.toast.message(
    `Messages that waited were not sent, because ${reason}. Send them if they are still needed.`,
  );
}
