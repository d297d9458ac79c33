import { type DragEvent, useRef, useState } from 'react';
import type { PickedFile } from '../../../../shared/records/files';
import { hasExplorerDrag, readExplorerDrag } from '../../../app/explorer/explorerDrag';
import { isInsideProjectRoot } from '../../../app/explorer/projectRoot';
import { resolveDroppedFiles } from './pickedFiles';
import { sendTreeFileDrop } from './treeFileDrop';

export interface ChatDrop {
  /** Files are over the pane. */
  readonly dragging: boolean;
  /** For the pane's outermost element. */
  readonly handlers: Readonly<
    Record<'onDragEnter' | 'onDragLeave' | 'onDragOver' | 'onDrop', (event: DragEvent<HTMLElement>) => void>
  >;
}

function bringsFiles(event: DragEvent): boolean {
  return event.dataTransfer.types.includes('Files') || hasExplorerDrag(event);
}

/** Takes files that fall on a chat: those of the project go into the text, the others to `onFiles`. */
export function useChatDrop(onFiles: (files: readonly PickedFile[]) => void): ChatDrop {
  const [dragging, setDragging] = useState(false);
  // Each element inside the pane is entered and left on its own.
  const depth = useRef(0);

  const moved = (step: number) => (event: DragEvent) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    depth.current = Math.max(0, depth.current + step);
    setDragging(depth.current > 0);
  };
  const hover = (event: DragEvent) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const drop = async (event: DragEvent<HTMLElement>) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    event.stopPropagation();
    depth.current = 0;
    setDragging(false);
    const pane = event.currentTarget;
    if (hasExplorerDrag(event)) {
      const file = readExplorerDrag(event);
      if (file) sendTreeFileDrop(pane, file);
      return;
    }
    const files = await resolveDroppedFiles([...event.dataTransfer.files]);
    for (const file of files) if (isInsideProjectRoot(file.path)) sendTreeFileDrop(pane, file);
    const others = files.filter((file) => !isInsideProjectRoot(file.path));
    if (others.length > 0) onFiles(others);
  };
  return {
    dragging,
    handlers: {
      onDragEnter: moved(1),
      onDragLeave: moved(-1),
      onDragOver: hover,
      onDrop: (event) => void drop(event),
    },
  };
}
