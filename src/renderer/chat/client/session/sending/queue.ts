import type { AgentRun } from '../../runTypes';
import type { ChatSession, ChatSessions, QueuedMessage } from '../../sessionTypes';
import { type ChatClient, reportFailure } from '../ChatClient';
import { releasePreviews } from '../composer/previews';
import { composerOf, withHeldQueue } from '../sessionRecords';
import { startRun } from './sending';

/** Actions for the messages that were written during a run. The oldest is sent first. */
export function queueActions(
  client: ChatClient,
): Pick<ChatSessions, 'removeQueued' | 'editQueued' | 'steerQueued'> {
  client.runEnded.on((chatId, run) => sendNextQueued(client, chatId, run));

  return {
    removeQueued(chatId, queuedId) {
      releasePreviews(queuedIn(client.session(chatId), queuedId)?.attachments ?? []);
      client.change(chatId, ({ queue }) => ({ queue: queue.filter(({ id }) => id !== queuedId) }));
    },

    editQueued(chatId, queuedId) {
      const entry = queuedIn(client.session(chatId), queuedId);
      if (!entry) return;
      client.change(chatId, ({ draft, attachments, commands, tools, queue }) => {
        const isEmpty = !draft.trim() && attachments.length === 0;
        const { isHeld } = entry;
        const swapped = { id: queuedId, message: draft.trim(), attachments, commands, tools, isHeld };
        return {
          queue: queue.flatMap((queued) => (queued !== entry ? queued : isEmpty ? [] : swapped)),
          ...composerOf(entry),
        };
      });
    },

    steerQueued(chatId, queuedId) {
      const session = client.latest(chatId);
      const entry = queuedIn(session, queuedId);
      if (!session || !entry) return;
      if (session.activeRunId === null && !session.sending) {
        sendQueued(client, chatId, entry).catch(reportFailure);
        return;
      }
      const others = session.queue.filter((queued) => queued !== entry);
      client.change(chatId, () => ({ queue: [{ ...entry, steer: true, isHeld: false }, ...others] }));
      client.actions.cancelRun(chatId);
    },
  };
}

function queuedIn(session: ChatSession | undefined, queuedId: string): QueuedMessage | undefined {
  return session?.queue.find(({ id }) => id === queuedId);
}

/**
 * Sends the next queued message after a run. If the run didn't complete, only a message that was meant to
 * replace it is sent. Another user who stops their own run doesn't hold back the messages of this one.
 */
function sendNextQueued(client: ChatClient, chatId: string, endedRun: AgentRun): void {
  const isOthersStop = endedRun.status === 'cancelled' && client.isOwnRun(chatId, endedRun.id) === false;
  const goesOn = endedRun.status === 'completed' || isOthersStop;
  if (!goesOn) client.change(chatId, withHeldQueue);
  // The history must first show whether the messages are still needed.
  if (client.seenRuns.has(chatId)) return;
  const session = client.latest(chatId);
  const next = session?.queue.find(({ isHeld }) => !isHeld);
  if (!session || !next || session.activeRunId !== null || session.sending) return;
  if (goesOn || next.steer) sendQueued(client, chatId, next).catch(reportFailure);
}

async function sendQueued(client: ChatClient, chatId: string, entry: QueuedMessage): Promise<void> {
  client.preparing.set(chatId, entry);
  client.change(chatId, ({ queue }) => ({ queue: queue.filter(({ id }) => id !== entry.id) }));
  const rest = await startRun(client, chatId, entry, null);
  // After a sign-out, another user's message may be in preparation by now.
  const isOwn = client.preparing.get(chatId) === entry;
  if (isOwn) client.preparing.delete(chatId);
  if (rest && isOwn) client.change(chatId, ({ queue }) => ({ queue: [{ ...rest, steer: false }, ...queue] }));
  else releasePreviews(entry.attachments);
}
