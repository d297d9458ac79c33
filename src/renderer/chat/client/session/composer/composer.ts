import type { ChatSessions, ComposerAttachment } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';
import { newFileAttachments, withElements, withExcerpt } from './attachments';
import { withMovedFiles } from './movedFiles';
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
  | 'followMovedFiles'
  | 'setAnnotationNote'
>;

/**
 * Appends a text to the draft. An empty text must not change the draft, which may be on its way to the
 * service and is compared afterwards.
 */
function joined(draft: string, text: string): string {
  if (text === '') return draft;
  return draft.trim() ? `${draft}\n\n${text}` : text;
}

/** Actions for the message that the user is writing. */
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
      const session = client.session(chatId);
      if (!session || elements.items.length === 0) return 0;
      const attachments = withElements(session.attachments, elements);
      client.change(chatId, () => ({ attachments }));
      const ofModel = attachments.flatMap(({ elements: held }) =>
        held?.model_path === elements.model_path ? held.items : [],
      );
      const named = new Set(ofModel.map(({ id }) => id));
      return elements.items.filter(({ id }) => named.has(id)).length;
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
        draft: joined(session.draft, text),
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

    followMovedFiles(from, to) {
      for (const { chatId, draft, attachments } of client.sessions()) {
        const moved = withMovedFiles({ text: draft, attachments }, from, to);
        if (moved) client.change(chatId, () => ({ draft: moved.text, attachments: moved.attachments }));
        client.change(chatId, ({ queue }) => ({
          queue: queue.map((queued) => {
            const { message, attachments: files } = queued;
            const next = withMovedFiles({ text: message, attachments: files }, from, to);
            return next ? { ...queued, message: next.text, attachments: next.attachments } : queued;
          }),
        }));
      }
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
