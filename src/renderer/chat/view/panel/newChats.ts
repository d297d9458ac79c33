import { toast } from 'sonner';
import type { ModelCatalog } from '../../../../shared/protocol/rest';
import { AuthStore } from '../../../app/auth/AuthStore';
import { userErrorMessage } from '../../../app/backend/userErrorMessage';
import { FolderStore } from '../../../app/folders/FolderStore';
import { isDraftKey } from '../../../app/projects/chatTabs';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { reportFailure } from '../../client/session/ChatClient';
import { EMPTY_COMPOSER } from '../../client/session/sessionRecords';
import {
  changeSession,
  contentOf,
  type NewChatOptions,
  replaceNewChat,
  startNewChat,
} from '../../client/startNewChat';
import { keepMessage, messagesKey, takeMessages } from '../../client/unsent/keptMessages';
import { readAllUnsent, storedContent } from '../../client/unsent/storedMessage';
import { hasContent } from '../composer/composerProps';

/**
 * Opens the tabs of new chats that contained a message when the project was closed. What was written in a chat or
 * project that is lost becomes a new chat as well: another member has deleted it, or no longer shares it.
 */
export async function restoreNewChats(projectId: string): Promise<void> {
  const userId = AuthStore.getState().user?.id;
  if (!userId) return;
  const place = messagesKey(userId, projectId);
  const { lostProjectId } = FolderStore.getState().folder ?? {};
  const lostPlace = lostProjectId === undefined ? null : messagesKey(userId, lostProjectId);
  const lostMessages = lostPlace === null ? {} : await takeMessages(lostPlace);
  const chatIds = ProjectsStore.getState().chatsByProject[projectId]?.map(({ id }) => id);
  // The windows that open the other chats get what was written there.
  const messages = await takeMessages(place, chatIds);
  const { tabsProjectId, restoreDraftTab } = ProjectsStore.getState();
  if (tabsProjectId !== projectId) return;

  const adopt = (from: string, key: string, stored: unknown) => {
    const tabKey = `draft:${key}`;
    keepMessage(place, tabKey, storedContent(readAllUnsent(stored)));
    keepMessage(from, key, null);
    restoreDraftTab(projectId, tabKey);
  };
  for (const [key, stored] of Object.entries(messages)) {
    if (isDraftKey(key)) restoreDraftTab(projectId, key);
    // Without the list of chats, it isn't known which of them were deleted.
    else if (chatIds) adopt(place, key, stored);
  }
  if (lostPlace === null) return;
  for (const [key, stored] of Object.entries(lostMessages)) adopt(lostPlace, key, stored);
}

/** Returns the initial choice for a new chat: the service's default mode, or its default model. */
export function defaultChatModel(catalog: ModelCatalog | null): NewChatOptions {
  const mode = catalog?.modes.find((option) => option.default) ?? catalog?.modes[0];
  if (mode) return { model: mode.id, reasoning_effort: 'auto' };
  return {
    model: catalog?.models.find((option) => option.default)?.id,
    reasoning_effort: catalog?.default_reasoning_effort,
  };
}

/** Creates a new chat on the service, and sends its first message there. */
export async function sendFirstMessage(
  tabKey: string,
  projectId: string,
  options: NewChatOptions,
): Promise<void> {
  const sent = ChatSessionStore.getState().sessions[tabKey];
  if (!sent || sent.sending || !hasContent(sent)) return;
  changeSession(tabKey, { sending: true });
  const chats = ChatSessionStore.getState();
  try {
    const chatId = await startNewChat(projectId, options);
    // Sending waits for the workspace. Otherwise the chat would first appear with the message still in its
    // message box. A failure is reported by `sendMessage`, which keeps the message in the new chat.
    await chats.ensureWorkspace(chatId).catch(() => null);
    // Creating the chat takes a while, and what the user has added meanwhile belongs to the next message.
    const latest = ChatSessionStore.getState().sessions[tabKey] ?? sent;
    replaceNewChat(tabKey, chatId);
    changeSession(chatId, contentOf(sent));
    void chats.sendMessage(chatId);
    changeSession(chatId, contentOf(latest));
  } catch (error) {
    toast.error(userErrorMessage(error));
    // The user may have been removed from the project.
    chats.checkAccess(projectId).catch(reportFailure);
  }
  changeSession(tabKey, { sending: false });
}

/** Discards the message of a new chat if its tab was closed, and offers to restore it. */
export function discardIfClosed(tabKey: string, projectId: string): void {
  const { tabsProjectId, chatTabs } = ProjectsStore.getState();
  if (tabsProjectId !== projectId || chatTabs.some(({ key }) => key === tabKey)) return;
  const session = ChatSessionStore.getState().sessions[tabKey];
  if (!session || session.sending || !hasContent(session)) return;
  changeSession(tabKey, { ...EMPTY_COMPOSER, queue: [] });
  offerUndo('Closed a chat with an unsent message', () => {
    changeSession(tabKey, contentOf(session));
    const projects = ProjectsStore.getState();
    if (projects.tabsProjectId !== projectId) return;
    projects.restoreDraftTab(projectId, tabKey);
    projects.activateChatTab(tabKey);
  });
}
