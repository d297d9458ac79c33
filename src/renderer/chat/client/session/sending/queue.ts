import type { AgentRun } from '../../runTypes';
import type { ChatSession, ChatSessions, QueuedMessage } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';
import { loadPreviews, releasePreviews } from '../composer/previews';
import { composerOf, isBusy, withHeldQueue } from '../sessionRecords';
import { startRun } from './sending';

/** Actions for the messages that were written during a run. The oldest is sent first. */
export function queueActions(
  client: ChatClient,
): Pick<ChatSessions, 'removeQueued' | 'editQueued' | 'steerQueued'> {
  client.idle.on((chatId, latest) => sendNextQueued(client, chatId, latest));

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
        // The service may already know the old id, and would ignore another message with it.
        const id = crypto.randomUUID();
        const swapped = { ...entry, id, message: draft.trim(), attachments, commands, tools };
        return {
          queue: queue.flatMap((queued) => (queued !== entry ? queued : isEmpty ? [] : swapped)),
          ...composerOf(entry),
        };
      });
      void loadPreviews(client, chatId, entry.attachments);
    },

    steerQueued(chatId, queuedId) {
      const session = client.latest(chatId);
      const entry = queuedIn(session, queuedId);
      if (!session || !entry) return;
      const next = { ...entry, steer: true, isHeld: false, lastRunId: session.runOrder.at(-1) };
      const others = session.queue.filter((queued) => queued !== entry);
      client.change(chatId, () => ({ queue: [next, ...others] }));
      if (isBusy(session)) client.actions.cancelRun(chatId);
      else void startRun(client, chatId, next, null);
    },
  };
}

function queuedIn(session: ChatSession | undefined, queuedId: string): QueuedMessage | undefined {
  return session?.queue.find(({ id }) => id === queuedId);
}

/**
 * Sends the next queued message after a run. If the run didn't complete, only a message that was meant to
 * replace it is sent. Another user's run never holds back the messages of this one, however it ends.
 */
function sendNextQueued(client: ChatClient, chatId: string, latest: AgentRun | undefined): void {
  const goesOn = !latest || latest.status === 'completed' || client.isOwnRun(chatId, latest.id) === false;
  if (!goesOn) client.change(chatId, withHeldQueue);
  const session = client.latest(chatId);
  const next = session?.queue.find(({ isHeld }) => !isHeld);
  if (session && next && !isBusy(session)) void startRun(client, chatId, next, null);
}
