import { UNDO_FAVORITE } from '../../../shared/cad/archicad/operations';
import { isRecord } from '../../../shared/isRecord';
import { itemsOf } from '../../../shared/read';
import type { EditedArchicad } from './kinds';

/**
 * Takes out of the project what undo has kept in it. Answers whether there was anything: Archicad then asks to save
 * the project. Call it when no step needs them any more.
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
