import type { ChatSessions } from '../../client/sessionTypes';

/**
 * The chats whose agent is using another program. As one text, so that whoever follows it hears of a
 * change only when the set changes; empty for none.
 */
export function computerActiveChats({ sessions }: Pick<ChatSessions, 'sessions'>): string {
  return Object.values(sessions)
    .filter(({ activeRunId, runs }) => activeRunId !== null && runs[activeRunId]?.computer_active)
    .map(({ chatId }) => chatId)
    .join();
}
