import { toast } from 'sonner';
import type { ExcerptAttachment } from '../../../../shared/protocol/frames';
import { LayoutStore } from '../../../app/layout/LayoutStore';
import { ChatSessionStore } from '../../../chat/client/ChatSessionStore';
import { EXCERPT_MAX_CHARS } from '../../../chat/client/session/attachments';
import { targetChat } from '../targetChat';

/** Attaches a piece of a document to the next message; true when it was taken. */
export async function addSelectionToChat(sourcePath: string, excerpt: ExcerptAttachment): Promise<boolean> {
  const text = excerpt.text.trim();
  if (text === '') return false;
  const chatId = await targetChat();
  if (chatId === null) return false;

  const taken = ChatSessionStore.getState().addExcerptAttachment(chatId, sourcePath, { ...excerpt, text });
  LayoutStore.getState().setRightOpen(true);
  if (!taken) toast.message('That text is already in the next message.');
  else if (text.length <= EXCERPT_MAX_CHARS) toast.success('Added to the next message');
  else toast.success(`Added the first ${EXCERPT_MAX_CHARS.toLocaleString()} characters to the next message`);
  return taken;
}
