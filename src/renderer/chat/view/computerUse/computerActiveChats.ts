import type { ChatSessions } from '../../client/sessionTypes';

/**
 * Returns the ids of the chats whose agent is controlling another program. They are joined into a string, so
 * that subscribers are only notified when the ids change.
 */
export function computerActiveChats({ sessions }: Pick<ChatSessions, 'sessions'>): string {
  return Object.values(sessions)
    .filter(({ activeRunId, runs }) => activeRunId !== null && runs[activeRunId]?.computer_active)
    .map(({ chatId }) => chatId)
    .join();
}
