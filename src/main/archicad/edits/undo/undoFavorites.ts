import { UNDO_FAVORITE } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { itemsOf } from '../../../../shared/read';
import type { EditedArchicad } from '../kinds/operationKind';

/**
 * Deletes the favorites that undo has stored in the project. Call this when no step needs them any more.
 * Returns whether there were any, because the project then has unsaved changes.
 */
export async function deleteUndoFavorites(archicad: EditedArchicad): Promise<boolean> {
  const { rootFolder } = await archicad.tapir('GetFavoriteFolders');
  const names = [...namesIn(rootFolder)].filter((name) => name.startsWith(UNDO_FAVORITE));
  if (names.length === 0) return false;
  await archicad.run({ op: 'ac.favorites.delete', names });
  return true;
}

function* namesIn(folder: unknown): Generator<string> {
  if (!isRecord(folder)) return;
  for (const favorite of itemsOf(folder.favorites)) {
    const name = isRecord(favorite) ? favorite.name : favorite;
    if (typeof name === 'string') yield name;
  }
  for (const each of itemsOf(folder.subFolders)) yield* namesIn(each);
}
