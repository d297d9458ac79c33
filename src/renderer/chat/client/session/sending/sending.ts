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
import { EMPTY_COMPOSER, localMessageId, nextMessageTime, questionToAnswer } from '../sessionRecords';
import { sendIfWaiting } from './delivery';
import { makeStartFrame } from './startFrame';

/**
 * This module sends messages. While a run is active, they wait in the queue (`queue.ts`). After a lost connection,
 * `resumeWaiting.ts` decides which waiting messages are still sent, and `delivery.ts` finds out whether those that
 * were sent have arrived.
 */

/** Time in ms after which an unconfirmed message no longer blocks the composer. */
const SEND_WATCHDOG_MS = 20_000;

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
      };
      // A message that is being prepared is still in the composer, and would be sent twice.
      if (session.sending || (!outgoing.message && outgoing.attachments.length === 0)) return;
      if (session.activeRunId === null) {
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
 * Sends a message when no run is active, and returns null. If it can't be sent, returns the message with its
 * prepared attachments. Until then the composer keeps its content.
 *
 * @param composer what the composer contained when the user pressed send, or null if the message comes from
 * elsewhere
 */
export async function startRun(
  client: ChatClient,
  chatId: string,
  outgoing: QueuedMessage,
  composer: ComposerContent | null,
): Promise<QueuedMessage | null> {
  const { environment, signIn } = client;
  const giveUp = (reason?: string) => {
    // The next user may already be writing in the same chat.
    if (client.signIn !== signIn) return prepared;
    client.change(chatId, () => ({ sending: false }));
    if (!reason) return prepared;
    environment.toast.error(reason);
    return { ...prepared, isHeld: true };
  };
  let prepared = outgoing;
  const runsBefore = client.latest(chatId)?.runs ?? {};
  client.change(chatId, () => ({ sending: true }));

  const { attachments, failure } = await prepareAttachments(client, chatId, outgoing.attachments);
  const isWanted = (id: string) => client.session(chatId)?.attachments.some((shown) => shown.id === id);
  prepared = { ...outgoing, attachments: attachments.filter(({ id }) => !composer || isWanted(id)) };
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

  // Waiting for a connection, the message would be sent in the name of the next user.
  if (client.signIn !== signIn) return giveUp();
  const missedRun = client.missedRuns.get(chatId);
  if (missedRun !== undefined && !(missedRun in runsBefore)) {
    return giveUp(
      'The message was not sent, because the chat has gone on since. Send it if it is still needed.',
    );
  }
  const session = client.latest(chatId);
  if (!session || session.activeRunId !== null) {
    // Another run has begun meanwhile, so the message waits for its end.
    if (composer) enqueue(client, chatId, prepared, composer);
    return giveUp();
  }
  takeOver(client, session, frame, prepared, composer);
  await sendFrame(client, session, frame);
  return null;
}

/** Sends a message that the chat already shows, as soon as this page knows what has happened there. */
async function sendFrame(
  client: ChatClient,
  { chatId, projectId }: ChatSession,
  { client_run_id, workspace }: RunStartFrame,
): Promise<void> {
  const { signIn } = client;
  // After a crash, the message must not be in the composer as if it had never been sent.
  await secureMessages();
  // Before the history has loaded, a new connection would report runs that seem to have happened since.
  await client.opening.get(chatId);
  // The chat is closed. Its message is back in the composer of the user who has signed out.
  if (client.signIn !== signIn) return;
  const socket = liveSocketFor(client, chatId);
  const { connection } = socket;
  // After a reconnection, the history first shows whether the chat is still as the user saw it.
  await client.catchingUp.get(chatId);
  // If the connection has ended meanwhile, the message waits for the next one, which looks at the history again.
  if (!connection.ended) sendIfWaiting(client, chatId, client_run_id, socket);
  dolva.sync.track({ chat_id: chatId, project_id: projectId, workspace });
  setTimeout(() => {
    if (client.session(chatId)?.pendingClientRunId !== client_run_id) return;
    client.change(chatId, () => ({ sending: false }));
  }, SEND_WATCHDOG_MS);
}

/** Moves a message from the composer into the chat. */
function takeOver(
  client: ChatClient,
  session: ChatSession,
  frame: RunStartFrame,
  sent: QueuedMessage,
  composer: ComposerContent | null,
): void {
  const { chatId } = session;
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
  const content = { ...sent, attachments: sent.attachments.map(({ preview: _, ...rest }) => rest) };
  client.unconfirmed.set(client_run_id, { status: 'waiting', frame, content });
  const rest = composer && withoutSent(session, composer);
  if (rest) releasePreviews(session.attachments.filter((shown) => !rest.attachments.includes(shown)));
  client.preparing.delete(chatId);
  client.write({
    ...session,
    ...rest,
    messages: [...session.messages, local],
    pendingClientRunId: client_run_id,
  });
  const lasting = lastingCommands(commands);
  if (lasting.length !== (chatRecordOf(client, chatId)?.commands.length ?? 0)) {
    client.environment.projects().applyChatCommands(chatId, lasting);
  }
}
