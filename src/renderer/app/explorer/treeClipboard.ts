import type { Stop } from '../../../shared/lifecycle';
import { ExplorerStore } from './ExplorerStore';
import { parentPath } from './paths';
import { creationFolder } from './treeState';

/**
 * Entry that was cut or copied in this tree. It is only valid while the system clipboard still contains its
 * path.
 */
let clipboardEntry: { readonly path: string; readonly mode: 'copy' | 'move' } | null = null;

function hold(data: DataTransfer, mode: 'copy' | 'move'): void {
  const { selected } = ExplorerStore.getState();
  if (selected === null) return;
  data.setData('text/plain', selected);
  clipboardEntry = { path: selected, mode };
}

function paste(data: DataTransfer): void {
  const explorer = ExplorerStore.getState();
  const targetDir = creationFolder(explorer);
  if (targetDir === null) return;
  const files = [...data.files].map(dolva.fs.pathForFile).filter((path) => path !== '');
  if (files.length > 0) void explorer.importEntries({ sources: files, targetDir, mode: 'copy' });
  else if (clipboardEntry && clipboardEntry.path === data.getData('text/plain')) {
    // Pasting into the copied folder itself creates a copy next to it.
    const folder = targetDir === clipboardEntry.path ? parentPath(targetDir) : targetDir;
    void explorer.importEntries({
      sources: [clipboardEntry.path],
      targetDir: folder,
      mode: clipboardEntry.mode,
    });
    if (clipboardEntry.mode === 'move') clipboardEntry = null;
  }
}

/** Handles the cut, copy and paste shortcuts for files while the tree has the focus. */
export function followClipboard(tree: HTMLElement): Stop {
  const listener = (event: ClipboardEvent) => {
    const { type, clipboardData } = event;
    if (document.activeElement !== tree || !clipboardData) return;
    event.preventDefault();
    if (type === 'paste') paste(clipboardData);
    else hold(clipboardData, type === 'cut' ? 'move' : 'copy');
  };
  // Without a text selection, the browser fires these events on the body and not on the focused element.
  const types = ['copy', 'cut', 'paste'] as const;
  for (const type of types) document.addEventListener(type, listener);
  return () => {
    for (const type of types) document.removeEventListener(type, listener);
  };
}
