import type { ChatSummary } from '../../../../shared/protocol/rest';
import { reporting } from '../../../app/backend/reporting';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { copyWithNotice } from '../../../kit/notices/copyWithNotice';
import { deleteChat } from '../../client/deletion';

/**
 * Renames a chat, unless the name is blank or unchanged. This function and those below report their errors to
 * the user and never reject.
 */
export async function renameChat({ id, name }: ChatSummary, text: string): Promise<void> {
  const given = text.trim();
  if (given && given !== name) await reporting(ProjectsStore.getState().patchChat(id, { name: given }));
}

export function removeChat({ id }: ChatSummary): Promise<void> {
  return reporting(deleteChat(id));
}

export function copyChatId({ id }: ChatSummary): Promise<void> {
  return copyWithNotice(id, 'Chat ID');
}
