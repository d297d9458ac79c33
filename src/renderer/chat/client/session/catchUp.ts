import { isActiveRunStatus } from '../runs';
import type { ChatClient } from './ChatClient';
import { HISTORY_RUN_LIMIT, loadHistory } from './loadHistory';
import { withdrawStart } from './messages';
import { localMessageId } from './records';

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
 * Messages went into a connection that then broke. The history tells which of them arrived; the user gets
 * the others back. They are not sent again unasked, as they could arrive twice.
 */
export async function settleStarts(
  client: ChatClient,
  chatId: string,
  clientRunIds: readonly string[],
): Promise<void> {
  if (!(await loadHistory(client, chatId))) return;
  for (const id of clientRunIds) {
    const session = client.latest(chatId);
    if (!session?.messages.some((message) => message.id === localMessageId(id))) continue;
    const effects: (() => void)[] = [];
    client.write(withdrawStart(client, session, id, effects));
    for (const effect of effects) effect();
    client.around.toast.error('Your message did not reach Dolva. Please send it again.');
  }
}
