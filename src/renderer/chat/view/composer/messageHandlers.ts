import { ChatSessionStore } from '../../client/ChatSessionStore';
import type { ComposerProps } from './composerProps';

/** Returns the composer's handlers for changes of the message in a chat. */
export function messageHandlers(chatId: string) {
  const chats = ChatSessionStore.getState();
  return {
    onDraftChange: (text) => chats.setDraft(chatId, text),
    onTranscript(text) {
      const draft = ChatSessionStore.getState().sessions[chatId]?.draft ?? '';
      chats.setDraft(chatId, draft === '' || /\s$/.test(draft) ? draft + text : `${draft} ${text}`);
    },
    onAddPaths: (files) => void chats.addAttachments(chatId, files),
    onRemoveAttachment: (id) => chats.removeAttachment(chatId, id),
    onToolsChange: (tools) => chats.setTools(chatId, tools),
    onCommandsChange: (commands) => chats.setCommands(chatId, commands),
  } satisfies Partial<ComposerProps>;
}
