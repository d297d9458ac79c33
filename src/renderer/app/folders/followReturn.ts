import { Owner, type Stop } from '../../../shared/lifecycle';
import { ExplorerStore } from '../explorer/ExplorerStore';
import { refreshOpenFiles } from '../tabs/watchOpenFiles';
import { openRoot } from './explorerRoot';
import { FolderStore } from './FolderStore';

const LOOK_EVERY_MS = 3000;

/**
 * Opens a folder anew that was gone and can be read again, as on a drive that was unplugged: the core has
 * stopped watching it.
 */
export function reopenReturnedFolder(): Stop {
  const owner = new Owner('return of the folder');
  owner.own(
    ExplorerStore.subscribe(({ rootPath, rootMissing }, before) => {
      if (rootPath === null || rootPath !== before.rootPath || rootMissing || !before.rootMissing) return;
      void openAgain(rootPath);
    }),
  );
  const look = () => {
    const { rootPath, rootMissing, loadDir } = ExplorerStore.getState();
    if (rootPath !== null && rootMissing) void loadDir(rootPath);
  };
  // Whoever put it back did so in another program; the drive of an office's server comes back by itself.
  window.addEventListener('focus', look);
  owner.own(() => window.removeEventListener('focus', look));
  const timer = setInterval(look, LOOK_EVERY_MS);
  owner.own(() => clearInterval(timer));
  return owner.end;
}

async function openAgain(path: string): Promise<void> {
  const opened = await openRoot(path);
  const { folder, bind } = FolderStore.getState();
  if (!opened.ok || folder?.path !== path) return;
  refreshOpenFiles({ files: [], overflow: false });
  // What was bound to its project still is; binding it once more would open another chat.
  if (folder.projectId) FolderStore.setState({ folder: { ...folder, status: 'ready' } });
  else await bind();
}
