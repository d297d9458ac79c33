import { rm } from 'node:fs/promises';
import { dirname, join, normalize } from 'node:path';
import type { ItemFailure } from '../../shared/records/files';
import type { DeletedChats } from '../../shared/records/tools';
import { kindAt } from '../../shell/kindAt';
import type { ShellSystem } from '../../shell/shell';
import type { AnswerLog } from '../answers';
import { itemsBelow } from '../files/itemsBelow';
import type { UnsentMessages } from '../unsent';
import { safeFolderName, type Workspaces } from './workspace';

export interface DeletionNeeds {
  readonly home: string;
  readonly workspaces: Pick<Workspaces, 'chatWorkspacePaths'>;
  readonly moveToTrash: ShellSystem['moveToTrash'];
  readonly unsent: Pick<UnsentMessages, 'forget'>;
  readonly answers: Pick<AnswerLog, 'forget'>;
}

/**
 * Removes the unsent messages and the answers of deleted chats, and moves their folders and the pictures that were
 * pasted into them to the trash. Returns what could not be moved.
 */
export async function discardChats(
  { home, workspaces, moveToTrash, unsent, answers }: DeletionNeeds,
  { chatIds, runIds, projectId, pictures }: DeletedChats,
): Promise<readonly ItemFailure[]> {
  unsent.forget(chatIds, projectId);
  answers.forget(runIds);
  const paths: string[] = [];
  for (const id of chatIds) {
    // Other ids could have the same folder.
    if (safeFolderName(id) !== id) continue;
    const { root } = workspaces.chatWorkspacePaths(id);
    if (await hasFiles(root)) paths.push(root);
    else await rm(root, { recursive: true, force: true });
  }
  const pasted = join(home, 'Dolva', 'pasted');
  for (const picture of pictures) {
    const isPasted = dirname(normalize(picture)) === pasted;
    if (isPasted && (await kindAt(picture))) paths.push(picture);
  }
  if (paths.length === 0) return [];
  const reasons = await moveToTrash(paths);
  return paths.flatMap((path, index) => {
    const message = reasons[index];
    return message ? [{ path, code: 'trash_failed', message }] : [];
  });
}

async function hasFiles(folder: string): Promise<boolean> {
  try {
    for await (const { isFolder } of itemsBelow(folder)) if (!isFolder) return true;
    return false;
  } catch (error) {
    // A folder inside may be unreadable, and the others may contain files.
    return (error as NodeJS.ErrnoException).code !== 'ENOENT';
  }
}
