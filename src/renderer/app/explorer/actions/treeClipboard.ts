import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { CopiedFile } from '../../../../shared/records/app';
import { parentPath } from '../../files/paths';
import { ExplorerStore } from '../state/ExplorerStore';
import { isInsideProjectRoot } from '../state/projectRoot';
import { creationFolder } from '../state/treeState';
import { followDocumentClicks, openedFileToRead } from './openedFile';

/**
 * Entry that was cut or copied in the tree of any window. It is only valid while the system clipboard still
 * contains its path.
 */
let clipboardEntry: CopiedFile | null = null;

function hold(entry: CopiedFile | null): void {
  clipboardEntry = entry;
  dolva.window.tellOthers({ kind: 'copied-file', file: entry });
}

function copy(data: DataTransfer, mode: CopiedFile['mode']): void {
  const { selected } = ExplorerStore.getState();
  if (selected === null) return;
  data.setData('text/plain', selected);
  hold({ path: selected, mode });
}

function paste(data: DataTransfer): void {
  const explorer = ExplorerStore.getState();
  const targetDir = creationFolder(explorer);
  if (targetDir === null) return;
  const files = [...data.files].map(dolva.fs.pathForFile).filter((path) => path !== '');
  if (files.length > 0) void explorer.importEntries({ sources: files, targetDir, mode: 'copy' });
  else if (clipboardEntry && clipboardEntry.path === data.getData('text/plain')) {
    const { path } = clipboardEntry;
    // Only entries of the open project can be moved.
    const mode = isInsideProjectRoot(path) ? clipboardEntry.mode : 'copy';
    // Pasting into the copied folder itself creates a copy next to it.
    const folder = targetDir === path ? parentPath(targetDir) : targetDir;
    void explorer.importEntries({ sources: [path], targetDir: folder, mode });
    if (mode === 'move') hold(null);
  }
}

/**
 * Handles the cut, copy and paste shortcuts for files while the tree has the focus, or the document that was
 * just opened from it.
 */
export function followClipboard(tree: HTMLElement): Stop {
  const owner = new Owner('clipboard of the explorer');
  const listener = (event: ClipboardEvent) => {
    const { type, clipboardData, defaultPrevented } = event;
    if (!clipboardData || defaultPrevented) return;
    if (document.activeElement !== tree && openedFileToRead() === null) return;
    event.preventDefault();
    if (type === 'paste') paste(clipboardData);
    else copy(clipboardData, type === 'cut' ? 'move' : 'copy');
  };
  owner.own(followDocumentClicks());
  // Without a text selection, the browser fires these events on the body and not on the focused element.
  for (const type of ['copy', 'cut', 'paste'] as const) {
    document.addEventListener(type, listener);
    owner.own(() => document.removeEventListener(type, listener));
  }
  owner.own(
    dolva.window.onNews((news) => {
      if (news.kind === 'copied-file') clipboardEntry = news.file;
      // This window knows the latest entry, because all windows are told about it.
      else if (news.kind === 'copied-file-wanted' && clipboardEntry) hold(clipboardEntry);
    }),
  );
  // A window that was opened after the file was copied doesn't know it yet.
  if (clipboardEntry === null) dolva.window.tellOthers({ kind: 'copied-file-wanted' });
  return owner.end;
}
