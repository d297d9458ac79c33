import { isRefusal } from '../../../../app/backend/client';
import type { ChatSocket } from '../../ChatSocket';
import { isActiveRunStatus, isFinishedRunStatus } from '../../runs/runStatus';
import { repeatAnswers } from '../agent/sendAnswer';
import { type ChatClient, reportFailure } from '../ChatClient';
import { HISTORY_RUN_LIMIT, loadHistory } from './loadHistory';

const ASK_AGAIN_MS = 5_000;

/**
 * Loads what happened in a chat while it had no connection. Resolves after the first attempt. If the service
 * can't be reached, more attempts follow for as long as the connection lasts.
 */
export async function catchUp(client: ChatClient, chatId: string, socket: ChatSocket): Promise<void> {
  const { connection } = socket;
  const isDone = await readMissedRuns(client, chatId).catch(reportFailure);
  if (connection.ended) return;
  resumeQueue(client, chatId);
  if (isDone) {
    repeatAnswers(client, chatId, socket);
    return;
  }
  const timer = setTimeout(() => void catchUp(client, chatId, socket), ASK_AGAIN_MS);
  connection.own(() => clearTimeout(timer));
}

/** Continues with the queue, because the latest run may have ended while this page was not connected. */
export function resumeQueue(client: ChatClient, chatId: string): void {
  const session = client.latest(chatId);
  if (session?.messagesLoaded && session.activeRunId === null) {
    client.idle.emit(chatId, session.runs[session.runOrder.at(-1) ?? '']);
  }
}

/**
 * Loads the history again if it contains a run that this page has not followed. After a reconnection the
 * service only repeats the events of the active run, but other runs may have begun and ended. Returns whether
 * the history is complete.
 */
async function readMissedRuns(client: ChatClient, chatId: string): Promise<boolean> {
  // The list may lack a run that begins during the request.
  const activeRunId = client.latest(chatId)?.activeRunId;
  const { items } = await client.environment.service.chats.runs(chatId);
  if (activeRunId && !items.some(({ id }) => id === activeRunId)) {
    await endLostRun(client, chatId, activeRunId);
  }
  const session = client.latest(chatId);
  const hasMissedRun = items.slice(0, HISTORY_RUN_LIMIT).some(({ id, status }) => {
    const run = session?.runs[id];
    return !run || isActiveRunStatus(run.status) !== isActiveRunStatus(status);
  });
  return hasMissedRun || client.incomplete.has(chatId) ? loadHistory(client, chatId) : true;
}

/**
 * Ends a run if the service no longer knows it, for example after its data was restored from a backup. No event
 * would ever report the end of such a run.
 */
async function endLostRun(client: ChatClient, chatId: string, runId: string): Promise<void> {
  try {
    await client.environment.service.runs.get(runId);
  } catch (failure) {
    if (!isRefusal(failure, 404)) throw failure;
    const error = { code: 'connection_lost', message: 'Dolva’s service has lost this run.' };
    client.batches.add(chatId, { type: 'run.failed', run_id: runId, error });
  }
}

/**
 * Loads the history until it says who began a run. Also resolves if the chat is closed or the run ends
 * before.
 */
export async function readBeginning(client: ChatClient, chatId: string, runId: string): Promise<void> {
  const isUnknown = () => {
    const run = client.latest(chatId)?.runs[runId];
    const isOver = !client.sockets.has(chatId) || (run && isFinishedRunStatus(run.status));
    return !isOver && client.isOwnRun(chatId, runId) === undefined;
  };
  while (isUnknown()) {
    await loadHistory(client, chatId);
    if (isUnknown()) await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
  }
}
