import type { ChatSessions, ComposerAttachment } from '../sessionTypes';
import { newFileAttachments, withElements, withExcerpt } from './attachments';
import type { ChatClient } from './ChatClient';
import { loadPreviews, releasePreviews } from './previews';

type ComposerActions = Pick<
  ChatSessions,
  | 'setDraft'
  | 'setTools'
  | 'setCommands'
  | 'addAttachments'
  | 'addElementsAttachment'
  | 'addExcerptAttachment'
  | 'appendToComposer'
  | 'removeAttachment'
  | 'setAnnotationNote'
>;

/** What the user prepares for the next message. */
export function composerActions(client: ChatClient): ComposerActions {
  return {
    setDraft: (chatId, draft) => client.change(chatId, () => ({ draft })),
    setTools: (chatId, tools) =>
      client.change(chatId, (session) => ({ tools: { ...session.tools, ...tools } })),
    setCommands: (chatId, commands) => client.change(chatId, () => ({ commands })),

    async addAttachments(chatId, files) {
      const session = client.session(chatId);
      const added = session ? newFileAttachments(session.attachments, files) : [];
      if (added.length === 0) return;
      client.change(chatId, ({ attachments }) => ({ attachments: [...attachments, ...added] }));
      await loadPreviews(client, chatId, added);
    },

    addElementsAttachment(chatId, elements) {
      if (elements.items.length === 0) return;
      client.change(chatId, ({ attachments }) => ({ attachments: withElements(attachments, elements) }));
    },

    addExcerptAttachment(chatId, path, excerpt) {
      const session = client.session(chatId);
      const attachments = session && withExcerpt(session.attachments, path, excerpt);
      if (!attachments) return false;
      client.change(chatId, () => ({ attachments }));
      return true;
    },

    appendToComposer(chatId, { text, attachments }) {
      if (!client.session(chatId)) return false;
      client.change(chatId, (session) => ({
        draft: session.draft.trim() ? `${session.draft}\n\n${text}` : text,
        attachments: [...session.attachments, ...attachments],
      }));
      return true;
    },

    removeAttachment(chatId, attachmentId) {
      const isIt = ({ id }: ComposerAttachment) => id === attachmentId;
      releasePreviews(client.session(chatId)?.attachments.filter(isIt) ?? []);
      client.change(chatId, ({ attachments }) => ({
        attachments: attachments.filter((attachment) => !isIt(attachment)),
      }));
    },

    setAnnotationNote(chatId, attachmentId, note) {
      client.change(chatId, ({ attachments }) => ({
        attachments: attachments.map((attachment) =>
          attachment.id === attachmentId && attachment.elements?.note !== undefined
            ? { ...attachment, elements: { ...attachment.elements, note } }
            : attachment,
        ),
      }));
    },
  };
}
