import type { ChatSocket } from '../ChatSocket';
import { isActiveRunStatus } from '../runs';
import { repeatAnswers } from './answers';
import { type ChatClient, reportFailure } from './ChatClient';
import { HISTORY_RUN_LIMIT, loadHistory } from './loadHistory';

const ASK_AGAIN_MS = 5_000;

/**
 * Learns what became of a chat while it had no connection; ends after the first try. When the service can't be
 * asked there are more, as long as the new connection lasts; the one after that begins anew.
 */
export async function catchUp(client: ChatClient, chatId: string, socket: ChatSocket): Promise<void> {
  const { connection } = socket;
  const isDone = await readMissedRuns(client, chatId).catch(reportFailure);
  if (connection.ended) return;
  if (isDone) {
    repeatAnswers(client, chatId, socket);
    return;
  }
  const timer = setTimeout(() => void catchUp(client, chatId, socket), ASK_AGAIN_MS);
  connection.own(() => clearTimeout(timer));
}

/**
 * The service repeats what it sent of the active run while a connection was down. Other runs may have come
 * and gone meanwhile, so the history is read again when it tells of one that this page has not followed.
 */
export async function readMissedRuns(client: ChatClient, chatId: string): Promise<boolean> {
  const { items } = await client.around.service.chats.runs(chatId);
  const session = client.latest(chatId);
  const hasNews = items.slice(0, HISTORY_RUN_LIMIT).some(({ id, status }) => {
    const run = session?.runs[id];
    return !run || isActiveRunStatus(run.status) !== isActiveRunStatus(status);
  });
  return hasNews || client.incomplete.has(chatId) ? loadHistory(client, chatId) : true;
}
