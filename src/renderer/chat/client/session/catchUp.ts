import type { Owner } from '../../../../shared/lifecycle';
import { isActiveRunStatus } from '../runs';
import { type ChatClient, reportFailure } from './ChatClient';
import { HISTORY_RUN_LIMIT, loadHistory } from './loadHistory';
import { withdrawStart } from './messages';
import { localMessageId } from './records';

const ASK_AGAIN_MS = 5_000;

/**
 * Learns what became of a chat while it had no connection. When the service can't be asked it tries again,
 * as long as the new connection lasts; the one after that begins anew.
 *
 * @param doubtful the starts of messages that went into a connection which then broke
 */
export async function catchUp(
  client: ChatClient,
  chatId: string,
  doubtful: readonly string[],
  connection: Owner,
): Promise<void> {
  const ask = doubtful.length > 0 ? settleStarts(client, chatId, doubtful) : readNews(client, chatId);
  const isDone = await ask.catch(reportFailure);
  if (isDone || connection.ended) return;
  const timer = setTimeout(() => void catchUp(client, chatId, doubtful, connection), ASK_AGAIN_MS);
  connection.own(() => clearTimeout(timer));
}

/**
 * The service repeats what it sent of the active run while a connection was down. Other runs may have come
 * and gone meanwhile, so the history is read again when it tells of one that this page has not followed.
 */
async function readNews(client: ChatClient, chatId: string): Promise<boolean> {
  const { items } = await client.around.service.chats.runs(chatId);
  const session = client.latest(chatId);
  const hasNews = items.slice(0, HISTORY_RUN_LIMIT).some(({ id, status }) => {
    const run = session?.runs[id];
    return !run || isActiveRunStatus(run.status) !== isActiveRunStatus(status);
  });
  return hasNews || !session?.messagesLoaded ? loadHistory(client, chatId) : true;
}

/**
 * The history tells which messages arrived; the user gets the others back. They are not sent again unasked,
 * as they could arrive twice.
 */
async function settleStarts(
  client: ChatClient,
  chatId: string,
  clientRunIds: readonly string[],
): Promise<boolean> {
  if (!(await loadHistory(client, chatId))) return false;
  for (const id of clientRunIds) {
    const session = client.latest(chatId);
    if (!session?.messages.some((message) => message.id === localMessageId(id))) continue;
    const effects: (() => void)[] = [];
    client.write(withdrawStart(client, session, id, effects));
    for (const effect of effects) effect();
    client.around.toast.error('Your message did not reach Dolva. Please send it again.');
  }
  return true;
}
