import type { Stop } from '../../../shared/lifecycle';
import { ExplorerStore } from '../explorer/ExplorerStore';
import { openRoot } from './explorerRoot';
import { FolderStore } from './FolderStore';

/**
 * Opens a folder anew that was gone and can be read again, as on a drive that was unplugged: the core has
 * stopped watching it.
 */
export function followReturn(): Stop {
  return ExplorerStore.subscribe(({ rootPath, rootMissing }, before) => {
    if (rootPath === null || rootPath !== before.rootPath || rootMissing || !before.rootMissing) return;
    void openAgain(rootPath);
  });
}

async function openAgain(path: string): Promise<void> {
  const opened = await openRoot(path);
  const { folder, bind } = FolderStore.getState();
  if (!opened.ok || folder?.path !== path) return;
  // What was bound to its project still is; binding it once more would open another chat.
  if (folder.projectId) FolderStore.setState({ folder: { ...folder, status: 'ready' } });
  else await bind();
}
