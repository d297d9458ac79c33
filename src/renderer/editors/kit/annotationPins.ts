import { LayoutStore } from '../../app/layout/LayoutStore';
import { ChatSessionStore } from '../../chat/client/ChatSessionStore';
import { addElements, targetChat } from '../../chat/client/nextMessage';
import { type AttachmentChat, createAnnotationPinStore } from '../../plans/pins/annotations';

const chats = () => ChatSessionStore.getState();

/** Adds elements from the editors to the next message of the chat. */
export const nextMessage: AttachmentChat = {
  ensureChatForAttachment: () => targetChat('Open a project to start a chat.'),
  addElements,
  appendToComposer: (chatId, content) => chats().appendToComposer(chatId, content),
  setAnnotationNote: (chatId, id, note) => chats().setAnnotationNote(chatId, id, note),
  removeAttachment: (chatId, id) => chats().removeAttachment(chatId, id),
  hasAttachment: (chatId, id) =>
    chats().sessions[chatId]?.attachments.some((attachment) => attachment.id === id) === true,
  subscribe: (listener) => ChatSessionStore.subscribe(listener),
  show: () => LayoutStore.getState().setRightOpen(true),
};

/** Notes on elements from all editors that wait to be sent with the next message. */
export const annotationPins = createAnnotationPinStore(nextMessage);
