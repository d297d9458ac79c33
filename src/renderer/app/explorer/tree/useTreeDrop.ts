import { type DragEvent, useState } from 'react';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { droppedPaths } from '../../files/droppedPaths';
import { isInsidePath, parentPath, samePath } from '../../files/paths';
import { ExplorerStore } from '../state/ExplorerStore';
import { currentExplorerDrag, hasExplorerDrag, isExplorerSlip } from './explorerDrag';

export function canMoveInTree({ path, kind }: ExplorerEntry, target: string): boolean {
  if (samePath(parentPath(path), target)) return false;
  return kind === 'file' || !(samePath(path, target) || isInsidePath(path, target));
}

/** Returns the entry of this tree that is being dragged, if any. */
function rowOf(event: DragEvent): ExplorerEntry | null {
  return hasExplorerDrag(event) ? currentExplorerDrag() : null;
}

export interface TreeDrop {
  /** Folder into which the dragged items would be dropped. */
  readonly target: string | null;
  readonly handlers: Readonly<
    Record<'onDragOver' | 'onDragLeave' | 'onDrop', (event: DragEvent<HTMLElement>) => void>
  >;
}

/**
 * Moves entries within the tree and copies files into it from other applications. `folderAt` returns the
 * folder at a vertical window coordinate.
 */
export function useTreeDrop(folderAt: (clientY: number) => string): TreeDrop {
  const [target, setTarget] = useState<string | null>(null);

  function folderUnder(event: DragEvent): string | null {
    // Drags from another window's tree have neither. They are rejected, because their files lie outside this
    // root.
    const row = rowOf(event);
    const hasFiles = event.dataTransfer.types.includes('Files');
    if (ExplorerStore.getState().rootMissing || !(row || hasFiles)) return null;
    if (row && isExplorerSlip(event)) return null;
    const folder = folderAt(event.clientY);
    return row && !canMoveInTree(row, folder) ? null : folder;
  }

  return {
    target,
    handlers: {
      onDragOver: (event) => {
        const folder = folderUnder(event);
        const effect = rowOf(event) ? 'move' : 'copy';
        event.preventDefault();
        event.dataTransfer.dropEffect = folder === null ? 'none' : effect;
        setTarget(folder);
      },
      onDragLeave: ({ currentTarget, relatedTarget }) => {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setTarget(null);
      },
      onDrop: (event) => {
        event.preventDefault();
        setTarget(null);
        const targetDir = folderUnder(event);
        if (targetDir === null) return;
        const row = rowOf(event);
        const sources = row ? [row.path] : droppedPaths(event.dataTransfer);
        if (sources.length === 0) return;
        void ExplorerStore.getState().importEntries({ sources, targetDir, mode: row ? 'move' : 'copy' });
      },
    },
  };
}
