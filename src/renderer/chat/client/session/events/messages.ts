import type { ChatMessage, RunFrame, ServiceFrame } from '../../../../../shared/protocol/frames';
import type { ChatSession } from '../../sessionTypes';
import { messageArrived } from '../sending/delivery';
import { nextMessageTime } from '../sessionRecords';

/** Returns the session with the message that an event contains, if any. */
export function withMessages(session: ChatSession, frame: RunFrame): ChatSession {
  switch (frame.type) {
    case 'run.started':
      return messageArrived(session, frame);
    case 'message.completed':
      return messageCompleted(session, frame);
    default:
      return session;
  }
}

function messageCompleted(
  session: ChatSession,
  { message_id, content, run_id }: Extract<ServiceFrame, { readonly type: 'message.completed' }>,
): ChatSession {
  if (session.messages.some(({ id }) => id === message_id)) return session;
  const answer: ChatMessage = {
    id: message_id,
    chat_id: session.chatId,
    user_id: null,
    role: 'assistant',
    content,
    attachments: [],
    run_id,
    created_at: nextMessageTime(session),
  };
  return { ...session, messages: [...session.messages, answer] };
}
