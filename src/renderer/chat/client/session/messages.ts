import type { ChatMessage, ServiceFrame } from '../../../../shared/protocol/frames';
import type { ChatSession, QueuedMessage } from '../sessionTypes';
import type { ChatClient } from './ChatClient';
import { loadPreviews } from './previews';
import { composerOf, localMessageId, nextMessageTime } from './records';

type FrameOf<Type extends ServiceFrame['type']> = Extract<ServiceFrame, { readonly type: Type }>;

/** The service has taken a message, perhaps one that was written elsewhere. */
export function startConfirmed(
  client: ChatClient,
  session: ChatSession,
  frame: FrameOf<'run.started'>,
): ChatSession {
  const { client_run_id } = frame;
  client.unconfirmed.delete(client_run_id);
  return {
    ...session,
    ...(session.pendingClientRunId === client_run_id && { pendingClientRunId: null, sending: false }),
    messages: withStored(session.messages, frame),
  };
}

function withStored(
  messages: readonly ChatMessage[],
  { client_run_id, user_message_id, run_id, message }: FrameOf<'run.started'>,
): readonly ChatMessage[] {
  const localId = localMessageId(client_run_id);
  const others = messages.filter(({ id }) => id !== localId);
  if (others.some(({ id }) => id === user_message_id)) return others;
  if (others.length === messages.length) return message ? [...messages, { ...message, run_id }] : messages;
  return messages.map((local) => (local.id === localId ? { ...local, id: user_message_id, run_id } : local));
}

export function messageCompleted(
  client: ChatClient,
  session: ChatSession,
  { message_id, content, run_id }: FrameOf<'message.completed'>,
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
  const messages = [...session.messages, answer];
  return { ...session, messages, outputs: client.around.outputsOf(messages) };
}

export function startRefused(
  client: ChatClient,
  session: ChatSession,
  { client_run_id, code, message }: FrameOf<'error'>,
  effects: (() => void)[],
): ChatSession {
  if (code !== 'unknown_call_id') effects.push(() => client.around.toast.error(message || code));
  return client_run_id ? withdrawStart(client, session, client_run_id, effects) : session;
}

/** Takes back a message that the service does not have, and returns what the user wrote. */
export function withdrawStart(
  client: ChatClient,
  session: ChatSession,
  clientRunId: string,
  effects: (() => void)[],
): ChatSession {
  const sent = client.unconfirmed.get(clientRunId);
  client.unconfirmed.delete(clientRunId);
  const isPending = session.pendingClientRunId === clientRunId;
  const next = {
    ...session,
    ...(isPending && { pendingClientRunId: null, sending: false }),
    messages: session.messages.filter(({ id }) => id !== localMessageId(clientRunId)),
  };
  if (!sent) return next;
  effects.push(() => loadPreviews(client, session.chatId, sent.attachments));
  return giveBack(next, sent);
}

/** Into the composer, or among the waiting messages when something new stands there already. */
function giveBack(session: ChatSession, sent: QueuedMessage): ChatSession {
  if (session.draft.trim() || session.attachments.length > 0) {
    return { ...session, queue: [sent, ...session.queue] };
  }
  return { ...session, ...composerOf(sent) };
}
