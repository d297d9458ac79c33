import { Owner, type Stop } from '../../../shared/lifecycle';
import { ExplorerStore } from '../explorer/state/ExplorerStore';
import { refreshOpenFiles } from '../tabs/watchOpenFiles';
import { openRoot } from './explorerRoot';
import { FolderStore } from './FolderStore';

const CHECK_INTERVAL_MS = 3000;

/**
 * Opens a folder again that was missing and is now readable, such as a folder on a reconnected drive. This is
 * necessary because the core has stopped watching it.
 */
export function reopenReturnedFolder(): Stop {
  const owner = new Owner('return of the folder');
  owner.own(
    ExplorerStore.subscribe(({ rootPath, rootMissing }, before) => {
      if (rootPath === null || rootPath !== before.rootPath || rootMissing || !before.rootMissing) return;
      void openAgain(rootPath);
    }),
  );
  const check = () => {
    const { rootPath, rootMissing, loadDir } = ExplorerStore.getState();
    if (rootPath !== null && rootMissing) void loadDir(rootPath);
  };
  // Users restore a folder in another program and then return to this window. Network drives reconnect
  // without any user action.
  window.addEventListener('focus', check);
  owner.own(() => window.removeEventListener('focus', check));
  const timer = setInterval(check, CHECK_INTERVAL_MS);
  owner.own(() => clearInterval(timer));
  return owner.end;
}

async function openAgain(path: string): Promise<void> {
  const opened = await openRoot(path);
  const { folder, bind } = FolderStore.getState();
  if (!opened.ok || folder?.path !== path) return;
  refreshOpenFiles([]);
  // A folder that is linked to its project stays linked. Linking it again would open another chat.
  if (folder.projectId) FolderStore.setState({ folder: { ...folder, status: 'ready' } });
  else await bind();
}
