import type { ProjectSummary } from '../../../../shared/protocol/rest';
import { itemsOf, recordsOf, textOr } from '../../../../shared/read';
import { isRefusal } from '../../../app/backend/client';
import { copyWithNotice } from '../../../kit/notices/copyWithNotice';
import { closeAtSignOut } from '../../../kit/notices/offerUndo';
import { toastButton } from '../../../kit/notices/toastButton';
import { messagesKey, takeMessages } from '../unsent/keptMessages';
import { type ChatClient, reportFailure } from './ChatClient';

/**
 * Closes a project that was deleted or is no longer shared with the user, and tells the user so. What the user
 * has written there but not sent can still be copied.
 */
export async function loseProject(
  client: ChatClient,
  id: string,
  isDeleted: boolean,
  project = listedProject(client, id),
): Promise<void> {
  const { environment } = client;
  for (const { chatId, projectId } of client.sessions()) {
    if (projectId !== id) continue;
    // The service has stopped the active run, but commands on this computer would continue.
    for (const runId of client.latest(chatId)?.runOrder ?? []) {
      dolva.tools.cancelAll(runId).catch(reportFailure);
    }
    client.actions.closeChat(chatId);
  }
  // The window in which the user did this has already removed the project.
  if (!project) return;
  const { name } = project;
  environment.projects().removeProjectLocally(id);
  environment.members().forget(id);

  const userId = environment.userId();
  const unsent = userId === null ? '' : unsentText(await takeMessages(messagesKey(userId, id)));
  if (environment.userId() !== userId) return;
  const message = isDeleted
    ? `${name ? `“${name}”` : 'The project'} was deleted`
    : `You no longer have access to ${name ? `“${name}”` : 'the project'}`;
  // The service may report the loss while `checkAccess` asks for it.
  const toastId = lostNoticeId(id);
  if (unsent === '') {
    environment.toast.message(message, { id: toastId });
    return;
  }
  const copy = () => void copyWithNotice(unsent, 'Unsent text');
  environment.toast.message(message, {
    id: toastId,
    ...toastButton('Copy unsent text', copy),
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
  });
  closeAtSignOut(toastId);
}

/** Returns the id of the notice about a lost project. It is closed when the user opens the project again. */
export const lostNoticeId = (projectId: string) => `lost ${projectId}`;

function listedProject(client: ChatClient, projectId: string): ProjectSummary | undefined {
  return client.environment.projects().projects.find(({ id }) => id === projectId);
}

/** Returns the texts of all message fields and queues of a project, as they are stored. */
function unsentText(messages: Readonly<Record<string, unknown>>): string {
  return recordsOf(Object.values(messages))
    .flatMap(({ draft, queue }) => [
      ...recordsOf(itemsOf(queue)).map(({ message }) => textOr(message, '')),
      textOr(draft, ''),
    ])
    .filter((text) => text.trim() !== '')
    .join('\n\n');
}

/**
 * Asks the service whether the user still has access to a project. The service reports a loss only to open
 * chats, and a chat without a message has no connection.
 */
export async function checkAccess(client: ChatClient, projectId: string): Promise<void> {
  // Reading a project that is gone removes it from the list.
  const project = listedProject(client, projectId);
  const reading = await client.environment.projects().readProject(projectId);
  const isRefused = reading.kind === 'failed' && isRefusal(reading.error, 403);
  if (project && (isRefused || reading.kind === 'gone')) await loseProject(client, projectId, false, project);
}
