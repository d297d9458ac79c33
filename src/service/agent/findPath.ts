import type { FolderList } from '../../shared/records/fileTools';
import { code } from './markdown';
import type { Turn } from './Turn';

/**
 * Returns the path under which the app finds a file or folder, or null if there is none. The app also finds names
 * that only look the same, such as those with blanks at their end.
 */
export async function findPath(turn: Turn, path: string): Promise<string | null> {
  const name = turn.workplace.nameOf(path);
  // Shown to the user as a search, because no folder is listed.
  const about = {
    purpose: `look for ${code(name)}`,
    detail: name,
    shownAs: 'search_files',
    otherwise: null,
  };
  const found = await turn.use<FolderList | null>('list_dir', { path, depth: 0 }, about);
  return found && (found.entries[0]?.path ?? path);
}
