import { Owner, type Stop } from '../../../shared/lifecycle';
import type { ExplorerChange } from '../../../shared/records/files';
import { FolderStore } from '../folders/FolderStore';
import { pathKey } from '../folders/pathKey';
import { type DocumentTab, EditorTabsStore, localPathOf } from './EditorTabsStore';

/** Watches the files of all open tabs for changes on disk, and follows those that another window moves. */
export function watchOpenFiles(): Stop {
  const owner = new Owner('open files');
  owner.own(
    dolva.explorer.onChanged((change) => {
      if (change.rootMissing) FolderStore.getState().markFolderMissing();
      refreshOpenFiles(change);
    }),
  );
  owner.own(
    dolva.window.onNews((news) => {
      if (news.kind === 'moved') EditorTabsStore.getState().renamePrefix(news.from, news.to);
    }),
  );
  let followed = '';
  const follow = () => {
    const paths = EditorTabsStore.getState().tabs.flatMap((tab) => localPathOf(tab) ?? []);
    if (paths.join('\n') === followed) return;
    followed = paths.join('\n');
    dolva.explorer.followFiles(paths);
    // A link may refer to a file that doesn't exist, or not yet.
    refreshOpenFiles({ files: [], overflow: false });
  };
  follow();
  owner.own(EditorTabsStore.subscribe(follow));
  return owner.end;
}

/** Checks which open files exist, and reloads those that were changed or restored. */
export function refreshOpenFiles({ files, overflow }: Pick<ExplorerChange, 'files' | 'overflow'>): void {
  const changed = new Set(files.map((path) => pathKey(path)));
  for (const tab of EditorTabsStore.getState().tabs) void refreshTab(tab, overflow, changed);
}

async function refreshTab(tab: DocumentTab, overflow: boolean, changed: ReadonlySet<string>): Promise<void> {
  const path = localPathOf(tab);
  if (path === null) return;
  // Always checked, because deleting a parent folder also removes files that the change doesn't list.
  const stat = await dolva.fs.stat(path).catch(() => null);
  if (!stat) return;
  const { missing, setMissing, bump } = EditorTabsStore.getState();
  const wasMissing = tab.id in missing;
  setMissing(tab.id, !stat.exists);
  if (!stat.exists) return;
  if (wasMissing || overflow || changed.has(pathKey(path))) bump(path);
}
