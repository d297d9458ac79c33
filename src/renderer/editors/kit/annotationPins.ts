import { LayoutStore } from '../../app/layout/LayoutStore';
import { ChatSessionStore } from '../../chat/client/ChatSessionStore';
import { targetChat } from '../../chat/client/nextMessage';
import { type AttachmentChat, createAnnotationPinStore } from '../../plans/pins/annotations';

const chats = () => ChatSessionStore.getState();
const isOpen = (chatId: string) => chats().sessions[chatId] !== undefined;

/** Where editors put elements for the agent. */
export const nextMessage: AttachmentChat = {
  ensureChatForAttachment: () => targetChat(),
  addElements(chatId, elements) {
    if (!isOpen(chatId)) return false;
    chats().addElementsAttachment(chatId, elements);
    return true;
  },
  appendToComposer: (chatId, content) => chats().appendToComposer(chatId, content),
  setAnnotationNote: (chatId, id, note) => chats().setAnnotationNote(chatId, id, note),
  removeAttachment: (chatId, id) => chats().removeAttachment(chatId, id),
  hasAttachment: (chatId, id) =>
    chats().sessions[chatId]?.attachments.some((attachment) => attachment.id === id) === true,
  subscribe: (listener) => ChatSessionStore.subscribe(listener),
  show: () => LayoutStore.getState().setRightOpen(true),
};

/** Notes on elements that wait to be sent, of all editors. */
export const annotationPins = createAnnotationPinStore(nextMessage);
