import { type DragEvent, useEffect, useState } from 'react';
import type { PickedFile } from '../../../../shared/records/files';
import { isInsideProjectRoot } from '../../../app/explorer/state/projectRoot';
import { hasExplorerDrag, readExplorerDrag } from '../../../app/explorer/tree/explorerDrag';
import { droppedPaths } from '../../../app/files/droppedPaths';
import { resolveDroppedFiles } from './pickedFiles';
import { sendTreeFileDrop } from './treeFileDrop';

export interface ChatDrop {
  /** Whether files are being dragged over the pane. */
  readonly dragging: boolean;
  /** Handlers for the outermost element of the pane. */
  readonly handlers: Readonly<
    Record<'onDragLeave' | 'onDragOver' | 'onDrop', (event: DragEvent<HTMLElement>) => void>
  >;
}

function bringsFiles(event: DragEvent): boolean {
  return event.dataTransfer.types.includes('Files') || hasExplorerDrag(event);
}

/**
 * Handles files dropped on a chat. Files of the project are inserted into the text, and others are passed to
 * `onFiles`.
 */
export function useChatDrop(onFiles: (files: readonly PickedFile[]) => void): ChatDrop {
  /** The pane, while files are being dragged over it. */
  const [under, setUnder] = useState<Element | null>(null);
  useEffect(() => {
    if (!under) return;
    // Streamed text may remove the element below the pointer, and then no event reports that the pointer has
    // left.
    const elsewhere = ({ target }: Event) => {
      if (!(target instanceof Node && under.contains(target))) setUnder(null);
    };
    // Pointer events are only sent again after the drag has ended.
    const over = () => setUnder(null);
    window.addEventListener('dragover', elsewhere, true);
    window.addEventListener('pointermove', over);
    return () => {
      window.removeEventListener('dragover', elsewhere, true);
      window.removeEventListener('pointermove', over);
    };
  }, [under]);

  const hover = (event: DragEvent) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setUnder(event.currentTarget);
  };
  const leave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setUnder(null);
  };
  const drop = async (event: DragEvent<HTMLElement>) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    event.stopPropagation();
    setUnder(null);
    const pane = event.currentTarget;
    if (hasExplorerDrag(event)) {
      const file = readExplorerDrag(event);
      if (file) sendTreeFileDrop(pane, file);
      return;
    }
    const files = await resolveDroppedFiles(droppedPaths(event.dataTransfer));
    for (const file of files) if (isInsideProjectRoot(file.path)) sendTreeFileDrop(pane, file);
    const others = files.filter((file) => !isInsideProjectRoot(file.path));
    if (others.length > 0) onFiles(others);
  };
  return {
    dragging: under !== null,
    handlers: {
      onDragLeave: leave,
      onDragOver: hover,
      onDrop: (event) => void drop(event),
    },
  };
}
