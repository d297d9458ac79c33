import { lastingCommands } from '../../../../../shared/plainRequests';
import type { ChatMessage, RunStartFrame } from '../../../../../shared/protocol/frames';
import type {
  ChatSession,
  ChatSessions,
  ComposerAttachment,
  ComposerContent,
  QueuedMessage,
} from '../../sessionTypes';
import { secureMessages } from '../../unsent/keptMessages';
import { chatRecordOf } from '../agent/toolExecContext';
import type { ChatClient } from '../ChatClient';
import { prepareAttachments } from '../composer/prepareAttachments';
import { releasePreviews } from '../composer/previews';
import { liveSocketFor } from '../connection';
import { EMPTY_COMPOSER, isBusy, localMessageId, nextMessageTime, questionToAnswer } from '../sessionRecords';
import { deliver } from './delivery';
import { makeStartFrame } from './startFrame';

/**
 * This module sends messages. While a run is active or another message is on its way, they wait in the queue
 * (`queue.ts`).
 */

export function sendingActions(client: ChatClient): Pick<ChatSessions, 'sendMessage'> {
  return {
    async sendMessage(chatId, options = {}) {
      const session = client.latest(chatId);
      if (!session) return;
      const composer = options.attachments === undefined ? session : null;
      const outgoing: QueuedMessage = {
        id: crypto.randomUUID(),
        message: (options.message ?? session.draft).trim(),
        attachments: options.attachments ?? session.attachments,
        commands: composer ? session.commands : (options.commands ?? []),
        tools: options.tools ?? session.tools,
        lastRunId: session.runOrder.at(-1),
      };
      // A message that is being prepared is still in the composer, and would be sent twice.
      if (session.sending || (!outgoing.message && outgoing.attachments.length === 0)) return;
      if (!isBusy(session)) {
        await startRun(client, chatId, outgoing, composer);
      } else if (composer && options.message === undefined) {
        if (!answerQuestion(client, session, outgoing.message)) {
          enqueue(client, chatId, outgoing, composer);
        }
      } else {
        client.environment.toast.error(
          'A run is already active in this chat. Stop it before sending a new message.',
        );
      }
    },
  };
}

/** Answers the open question of the user's own run with a message. Returns false if there is none. */
function answerQuestion(client: ChatClient, session: ChatSession, message: string): boolean {
  const { chatId, activeRunId } = session;
  const question = questionToAnswer(session);
  if (!question || activeRunId === null || !client.isOwnRun(chatId, activeRunId)) return false;
  const selections = question.questions[0]?.multi_select ? [[message]] : undefined;
  client.actions.answerQuestion(chatId, activeRunId, question.id, message, selections);
  client.actions.setDraft(chatId, '');
  return true;
}

function enqueue(client: ChatClient, chatId: string, outgoing: QueuedMessage, sent: ComposerContent): void {
  client.change(chatId, (session) => {
    const { queue, runs, activeRunId } = session;
    // The user has stopped the run and already written the next message, which mustn't wait with the others.
    const isNext = runs[activeRunId ?? '']?.stopping && !queue.some(({ steer }) => steer);
    return {
      queue: isNext ? [{ ...outgoing, steer: true }, ...queue] : [...queue, outgoing],
      ...withoutSent(session, sent),
    };
  });
}

/**
 * Returns the content of the composer without what was sent. Uploads take a while, and what the user adds
 * meanwhile must stay.
 */
function withoutSent(session: ChatSession, sent: ComposerContent): ComposerContent {
  const { draft, commands, tools } = session.draft === sent.draft ? EMPTY_COMPOSER : session;
  const isSent = ({ id }: ComposerAttachment) => sent.attachments.some((other) => other.id === id);
  return {
    draft: draft.startsWith(sent.draft) ? draft.slice(sent.draft.length).trimStart() : draft,
    commands,
    tools,
    attachments: session.attachments.filter((attachment) => !isSent(attachment)),
  };
}

/**
 * Sends a message when no run is active. Until it is prepared, it stays in the composer or in the queue, and there
 * it waits for the user if it can't be sent.
 *
 * @param composer what the composer contained when the user pressed send, or null if the message comes from
 * elsewhere
 */
export async function startRun(
  client: ChatClient,
  chatId: string,
  outgoing: QueuedMessage,
  composer: ComposerContent | null,
): Promise<void> {
  const { environment, signIn } = client;
  const { id } = outgoing;
  let prepared = outgoing;
  const giveUp = (reason?: string) => {
    // The next user may already be writing in the same chat.
    if (client.signIn !== signIn) return;
    const kept = reason ? { ...prepared, steer: false, isHeld: true } : prepared;
    client.change(chatId, ({ queue }) => ({
      sending: false,
      queue: queue.map((entry) => (entry.id === id ? kept : entry)),
    }));
    if (reason) environment.toast.error(reason);
  };
  const isQueued = () => client.session(chatId)?.queue.some((entry) => entry.id === id);
  const wasQueued = isQueued();
  client.change(chatId, () => ({ sending: true }));

  const { attachments, failure } = await prepareAttachments(client, chatId, outgoing.attachments);
  const isWanted = (wanted: string) =>
    client.session(chatId)?.attachments.some((shown) => shown.id === wanted);
  prepared = { ...outgoing, attachments: attachments.filter((file) => !composer || isWanted(file.id)) };
  if (failure !== null) return giveUp(`Could not send the attachments: ${failure}`);
  if (!prepared.message && prepared.attachments.length === 0) return giveUp();

  let frame: RunStartFrame;
  let workspace: ChatSession['workspace'];
  try {
    workspace = await client.actions.ensureWorkspace(chatId);
    if (!workspace) return giveUp();
    frame = await makeStartFrame(client, chatId, prepared, workspace);
  } catch (error) {
    return giveUp(`Could not send the message: ${environment.wordingOf(error)}`);
  }

  const session = client.latest(chatId);
  // The user may have signed out, or have removed the message from the queue.
  if (!session || client.signIn !== signIn || (wasQueued && !isQueued())) return giveUp();
  if (session.activeRunId !== null) {
    // Another run has begun meanwhile, so the message waits for its end.
    if (composer) enqueue(client, chatId, prepared, composer);
    return giveUp();
  }
  takeOver(client, session, frame, prepared, composer);
  // After a crash, the message must not be in the composer as if it had never been sent.
  await secureMessages();
  // A connection from before the history has loaded wouldn't request the tool calls that wait for this page.
  await client.opening.get(chatId);
  // The chat may have been closed, or the message refused.
  if (client.session(chatId)?.pendingClientRunId !== id) return;
  deliver(client, chatId, liveSocketFor(client, chatId));
  dolva.sync.track({ chat_id: chatId, project_id: session.projectId, workspace: frame.workspace });
}

/** Moves a message from the composer or the queue into the chat. */
function takeOver(
  client: ChatClient,
  session: ChatSession,
  frame: RunStartFrame,
  sent: QueuedMessage,
  composer: ComposerContent | null,
): void {
  const { chatId, queue } = session;
  const { client_run_id, message, attachments, commands } = frame;
  const local: ChatMessage = {
    id: localMessageId(client_run_id),
    chat_id: chatId,
    user_id: client.environment.userId(),
    role: 'user',
    content: message,
    attachments,
    run_id: null,
    created_at: nextMessageTime(session),
  };
  const rest = composer && withoutSent(session, composer);
  releasePreviews(
    rest ? session.attachments.filter((shown) => !rest.attachments.includes(shown)) : sent.attachments,
  );
  const entry: QueuedMessage = {
    ...sent,
    attachments: sent.attachments.map(({ preview: _, ...kept }) => kept),
    // The user has sent the message after the latest run, however that has ended.
    steer: true,
    isHeld: false,
    sent: { frame, at: Date.now() },
  };
  client.write({
    ...session,
    ...rest,
    sending: false,
    messages: [...session.messages, local],
    queue: [entry, ...queue.filter(({ id }) => id !== sent.id)],
    pendingClientRunId: client_run_id,
  });
  const lasting = lastingCommands(commands);
  if (lasting.length !== (chatRecordOf(client, chatId)?.commands.length ?? 0)) {
    client.environment.projects().applyChatCommands(chatId, lasting);
  }
}
