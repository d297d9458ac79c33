import { Owner, type Stop } from '../../../shared/lifecycle';
import { FolderStore } from '../folders/FolderStore';
import { pathKey } from '../folders/pathKey';
import { type DocumentTab, EditorTabsStore, localPathOf } from './EditorTabsStore';
import { TabState } from './TabState';

/**
 * Time and size of each open file when it was checked last. The system doesn't report all changes, for example
 * those that other computers make on a server.
 */
const versions = new TabState((): { known: string | null } => ({ known: null }));

/** Watches the files of all open tabs for changes on disk, and follows those that another window moves. */
export function watchOpenFiles(): Stop {
  const owner = new Owner('open files');
  owner.own(
    dolva.explorer.onChanged((change) => {
      if (change.rootMissing) FolderStore.getState().markFolderMissing();
      refreshOpenFiles(change.files);
    }),
  );
  owner.own(
    dolva.window.onNews((news) => {
      if (news.kind === 'moved') EditorTabsStore.getState().renamePrefix(news.from, news.to);
    }),
  );
  const check = () => refreshOpenFiles([]);
  window.addEventListener('focus', check);
  owner.own(() => window.removeEventListener('focus', check));
  let followed = '';
  const follow = () => {
    const paths = EditorTabsStore.getState().tabs.flatMap((tab) => localPathOf(tab) ?? []);
    if (paths.join('\n') === followed) return;
    followed = paths.join('\n');
    dolva.explorer.followFiles(paths);
    // A link may refer to a file that doesn't exist, or not yet.
    check();
  };
  follow();
  owner.own(EditorTabsStore.subscribe(follow));
  return owner.end;
}

/**
 * Checks which open files exist, and reloads those that were restored, that differ from the last check, or that
 * are in the list of changed files.
 */
export function refreshOpenFiles(files: readonly string[]): void {
  const changed = new Set(files.map((path) => pathKey(path)));
  for (const tab of EditorTabsStore.getState().tabs) void refreshTab(tab, changed);
}

async function refreshTab(tab: DocumentTab, changed: ReadonlySet<string>): Promise<void> {
  const path = localPathOf(tab);
  if (path === null) return;
  // Always checked, because deleting a parent folder also removes files that the change doesn't list.
  const stat = await dolva.fs.stat(path).catch(() => null);
  // A document on a server that doesn't respond stays as it is.
  if (!stat || (!stat.exists && stat.isOutOfReach)) return;
  const { tabs, missing, setMissing, bump } = EditorTabsStore.getState();
  // The tab may have been closed or renamed during the check.
  if (!tabs.some(({ id }) => id === tab.id)) return;
  const wasMissing = tab.id in missing;
  setMissing(tab.id, !stat.exists);
  if (!stat.exists) return;
  const version = versions.of(tab.id);
  const now = `${stat.mtimeMs} ${stat.size}`;
  const differs = version.known !== null && version.known !== now;
  version.known = now;
  if (wasMissing || differs || changed.has(pathKey(path))) bump(path);
}
