import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { ChatSessionStore } from './ChatSessionStore';
import { EMPTY_COMPOSER } from './session/sessionRecords';
import type { ChatSession } from './sessionTypes';

export interface NewChatOptions {
  readonly model?: string;
  readonly reasoning_effort?: string;
}

/** Creates a chat on the service, opens it, and returns its id. Rejects if that fails. */
export async function startNewChat(projectId: string, settings: NewChatOptions = {}): Promise<string> {
  const { id } = await ProjectsStore.getState().createChat(projectId, settings);
  await ChatSessionStore.getState().openChat(id, projectId);
  return id;
}

/** Shows a chat in place of the tab in which the user was writing its first message, which moves to the chat. */
export function replaceNewChat(tabKey: string, chatId: string): void {
  const session = ChatSessionStore.getState().sessions[tabKey];
  if (session) changeSession(chatId, contentOf(session));
  changeSession(tabKey, { ...EMPTY_COMPOSER, queue: [] });
  ProjectsStore.getState().convertDraftTab(tabKey, chatId);
}

/** Returns what a session contains of unsent messages. */
export function contentOf({ draft, attachments, commands, tools, queue }: ChatSession): Partial<ChatSession> {
  return { draft, attachments, commands, tools, queue };
}

export function changeSession(chatId: string, change: Partial<ChatSession>): void {
  ChatSessionStore.setState(({ sessions }) => {
    const session = sessions[chatId];
    return session ? { sessions: { ...sessions, [chatId]: { ...session, ...change } } } : {};
  });
}
