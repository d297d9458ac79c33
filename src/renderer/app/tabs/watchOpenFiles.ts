import type { Stop } from '../../../shared/lifecycle';
import { FolderStore } from '../folders/FolderStore';

/** Follows what happens on disk to everything that is open. */
export function watchOpenFiles(): Stop {
  return dolva.explorer.onChanged((change) => {
    if (change.rootMissing) FolderStore.getState().markFolderMissing();
  });
}
