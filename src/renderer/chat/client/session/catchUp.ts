import { isActiveRunStatus } from '../runs';
import type { ChatClient } from './ChatClient';
import { HISTORY_RUN_LIMIT, loadHistory } from './loadHistory';
import { withdrawStart } from './messages';

/**
 * The service repeats what it sent of the active run while a connection was down. Other runs may have come
 * and gone meanwhile, so the history is read again when it tells of one that this page has not followed.
 */
export async function catchUp(client: ChatClient, chatId: string): Promise<void> {
  const { items } = await client.around.service.chats.runs(chatId);
  const known = client.latest(chatId)?.runs ?? {};
  const hasNews = items.slice(0, HISTORY_RUN_LIMIT).some(({ id, status }) => {
    const run = known[id];
    return !run || isActiveRunStatus(run.status) !== isActiveRunStatus(status);
  });
  if (hasNews) await loadHistory(client, chatId);
}

/**
 * A message went into a connection that then broke. The history tells whether it arrived; if not, the user
 * gets it back. It is never sent again unasked, as it could arrive twice.
 */
export async function settleStart(client: ChatClient, chatId: string, clientRunId: string): Promise<void> {
  if (!(await loadHistory(client, chatId))) return;
  const session = client.latest(chatId);
  if (session?.pendingClientRunId !== clientRunId) return;
  const effects: (() => void)[] = [];
  client.write(withdrawStart(client, session, clientRunId, effects));
  for (const effect of effects) effect();
  client.around.toast.error('Your message did not reach Dolva. Please send it again.');
}
