import type { ServiceFrame } from '../../../../shared/protocol/frames';
import { isDraftKey } from '../../../app/projects/chatTabs';
import { ChatSocket, callKey } from '../ChatSocket';
import type { ChatSessions, ChatSocketInfo, ChatSocketStatus } from '../sessionTypes';
import { adoptUnsent, restoreUnsent } from '../unsent/unsentOfChat';
import { updateComputerUse } from './agent/computerUse';
import { toolExecContextFor } from './agent/toolExecContext';
import { isWanted, missedRequest } from './agent/toolRequests';
import { type ChatClient, reportFailure } from './ChatClient';
import { catchUp, readBeginning } from './events/catchUp';
import { loadHistory } from './events/loadHistory';
import { attachToolResultImages } from './events/pictures';
import { checkAccess, loseProject } from './lostProject';
import { deliver, withAllHeld } from './sending/delivery';
import { isBusy, newChatSession } from './sessionRecords';

/**
 * Time in ms after which a chat that is no longer shown is disconnected. Users who switch between projects
 * often return soon.
 */
const LEFT_MS = 60_000;
/** Close codes for a chat that was deleted, or that the user may no longer see. */
const LOST_CODES: readonly (number | undefined)[] = [4403, 4404];

export function connectionActions(
  client: ChatClient,
): Pick<
  ChatSessions,
  | 'openChat'
  | 'leaveChat'
  | 'closeChat'
  | 'closeAll'
  | 'ensureWorkspace'
  | 'reconnectChat'
  | 'checkAccess'
  | 'reconnectAll'
  | 'adoptUnsent'
> {
  client.idle.on((chatId) => disconnectLater(client, chatId));
  client.environment.onNewToken(() => {
    for (const { chatId, socketStatus, socketInfo } of client.sessions()) {
      if (socketStatus === 'rejected' && socketInfo?.code === 4401) {
        void client.sockets.get(chatId)?.connect();
      }
    }
  });

  return {
    openChat(chatId, projectId) {
      client.hiddenChats.delete(chatId);
      // Several views may open a chat at the same time, and its history must be loaded before it connects.
      const known = client.opening.get(chatId);
      if (known) return known;
      const opening = openChat(client, chatId, projectId).finally(() => client.opening.delete(chatId));
      client.opening.set(chatId, opening);
      return opening;
    },

    leaveChat(chatId) {
      client.hiddenChats.add(chatId);
      disconnectLater(client, chatId);
    },

    closeChat(chatId) {
      const run = client.actions.activeRun(chatId);
      client.sockets.get(chatId)?.close();
      client.sockets.delete(chatId);
      client.change(chatId, withAllHeld);
      if (run) releaseRun(client, chatId, run.id);
      // The next `openChat` loads the history before it connects, to find out what became of the run.
      client.loads.delete(chatId);
      client.opening.delete(chatId);
      client.change(chatId, () => ({ activeRunId: null, messagesLoaded: false, loading: false }));
    },

    closeAll() {
      for (const { chatId } of client.sessions()) client.actions.closeChat(chatId);
      client.forgetUser();
    },

    async ensureWorkspace(chatId) {
      const session = client.session(chatId);
      if (!session || session.workspace) return session?.workspace ?? null;
      const workspace = await dolva.workspace.ensure(chatId);
      client.change(chatId, () => ({ workspace }));
      return workspace;
    },

    reconnectChat(chatId) {
      const session = client.latest(chatId);
      if (!session) return;
      const socket = chatSocketFor(client, chatId);
      socket.reconnectNow();
      const run = session.activeRunId === null ? undefined : session.runs[session.activeRunId];
      if (!run) return;
      client.changeRun(chatId, run.id, (latest) => ({ ...latest, resume_error: null }));
      socket.send({ type: 'run.resume', run_id: run.id, response_id: run.openai_response_id });
    },

    checkAccess: (projectId) => checkAccess(client, projectId),

    reconnectAll() {
      for (const socket of client.sockets.values()) socket.reconnectNow();
    },

    adoptUnsent() {
      for (const { chatId } of client.sessions()) {
        // Other chats get their messages when they are opened again.
        if (!client.hiddenChats.has(chatId)) adoptUnsent(client, chatId).catch(reportFailure);
      }
    },
  };
}

function disconnectLater(client: ChatClient, chatId: string): void {
  if (!client.hiddenChats.has(chatId)) return;
  setTimeout(() => {
    const session = client.latest(chatId);
    if (!session || isBusy(session) || !client.hiddenChats.has(chatId)) return;
    // These messages are sent after the active run, whose end calls this function again.
    if (session.queue.some(({ isHeld }) => !isHeld)) return;
    client.sockets.get(chatId)?.close();
    client.sockets.delete(chatId);
    client.change(chatId, () => ({ socketStatus: 'idle' }));
  }, LEFT_MS);
}

/** Releases a run that may continue in the service while this page is not connected to its chat. */
function releaseRun(client: ChatClient, chatId: string, runId: string): void {
  // Results and answers that were not sent yet are lost. They are requested from the core again on the next
  // connection.
  const prefix = callKey({ run_id: runId, call_id: '' });
  for (const calls of [client.takenCalls, client.answeredCalls]) {
    for (const key of calls) if (key.startsWith(prefix)) calls.delete(key);
  }
  // The programs that the run used on this computer must become available again.
  client.changeRun(chatId, runId, (run) => ({ ...run, computer_active: false }));
  updateComputerUse(client);
  dolva.tools.runEnded(runId).catch(reportFailure);
}

async function openChat(client: ChatClient, chatId: string, projectId: string | null): Promise<void> {
  const { signIn } = client;
  if (!client.session(chatId)) {
    client.write(newChatSession(chatId, projectId));
    await Promise.all([restoreUnsent(client, chatId), client.answers.load()]);
  } else {
    await adoptUnsent(client, chatId);
  }
  // The service doesn't know a chat before its first message.
  if (isDraftKey(chatId)) return;
  const session = client.session(chatId);
  if (!session?.messagesLoaded && !session?.loading) await loadHistory(client, chatId);
  if (client.signIn !== signIn) return;
  const socket = chatSocketFor(client, chatId);
  if (['idle', 'closed', 'rejected'].includes(socket.status)) await socket.connect();
}

/** Returns the socket of a chat, connecting it if necessary. */
export function liveSocketFor(client: ChatClient, chatId: string): ChatSocket {
  const socket = chatSocketFor(client, chatId);
  if (!socket.isOpen && !['connecting', 'reconnecting'].includes(socket.status)) void socket.connect();
  return socket;
}

function chatSocketFor(client: ChatClient, chatId: string): ChatSocket {
  const known = client.sockets.get(chatId);
  if (known) return known;
  const { environment } = client;
  const activeRunId = () => client.latest(chatId)?.activeRunId ?? null;
  const socket: ChatSocket = new ChatSocket({
    chatId,
    socketBase: environment.page.socketBase(),
    openWebSocket: environment.page.openWebSocket,
    machineId: () => client.machineId,
    async getToken(refused) {
      // The service sends tool calls to this computer by its id, which must be known by then.
      if (!client.machineId) await environment.appInfo().init();
      return environment.accessToken(refused);
    },
    getSinceSeq() {
      const id = activeRunId();
      if (id === null) return null;
      const missed = missedRequest(client, id)?.seq;
      return missed ? missed - 1 : (client.session(chatId)?.runs[id]?.last_seq ?? 0);
    },
    getRunId: activeRunId,
    async getExecContext(request) {
      client.takenCalls.add(callKey(request));
      // Missed frames arrive all at once, and a later one may say that the call is no longer needed.
      await client.catchingUp.get(chatId);
      await readBeginning(client, chatId, request.run_id);
      if (!isWanted(client, chatId, request)) return null;
      // The run may have begun in another window, or before this page was reloaded.
      await client.actions.ensureWorkspace(chatId).catch(reportFailure);
      // Another user may have signed in meanwhile.
      return isWanted(client, chatId, request) ? toolExecContextFor(client, chatId, request.run_id) : null;
    },
    onFrame: (frame) => client.batches.add(chatId, frame),
    onStatus: (status, info) => takeStatus(client, chatId, socket, status, info),
    onToolResult: (request, result) => attachToolResultImages(client, chatId, request, result),
    onChatUpdated({ chat_id, name, updated_at }) {
      if (chat_id === chatId) environment.projects().applyRemoteChatUpdate(chatId, { name, updated_at });
    },
    onProjectChanged: (frame) => handleProjectChanged(client, frame),
  });
  client.sockets.set(chatId, socket);
  return socket;
}

function takeStatus(
  client: ChatClient,
  chatId: string,
  socket: ChatSocket,
  status: ChatSocketStatus,
  info?: ChatSocketInfo,
): void {
  client.change(chatId, () => ({ socketStatus: status, socketInfo: info ?? null }));
  if (status === 'open') {
    const isPending = client.session(chatId)?.pendingClientRunId !== null;
    const caughtUp = catchUp(client, chatId, socket);
    client.catchingUp.set(chatId, caughtUp);
    // Sends the message again, unless the history shows that it has arrived on an earlier connection.
    if (isPending) void caughtUp.then(() => deliver(client, chatId, socket));
  }
  // Without a session the state of the chat is unknown. Everything continues when the user has signed in.
  if (status !== 'rejected' || info?.code === 4401) return;
  const session = client.latest(chatId);
  if (!session) return;
  if (session.pendingClientRunId !== null) {
    client.write(withAllHeld(session));
    client.environment.toast.error('This chat can’t be reached any more. Your message was not sent.');
  }
  if (!LOST_CODES.includes(info?.code)) return;
  // The service has stopped the run together with the access, and can't report this here.
  const { activeRunId, projectId } = session;
  if (activeRunId !== null) client.batches.add(chatId, { type: 'run.cancelled', run_id: activeRunId });
  if (projectId !== null) checkAccess(client, projectId).catch(reportFailure);
}

function handleProjectChanged(
  client: ChatClient,
  { project_id, change, user_id }: Extract<ServiceFrame, { type: 'project.changed' }>,
): void {
  const { environment } = client;
  const isLost = change === 'deleted' || (user_id !== undefined && user_id === environment.userId());
  if (!isLost) {
    environment.members().load(project_id).catch(reportFailure);
    return;
  }
  loseProject(client, project_id, change === 'deleted').catch(reportFailure);
}
