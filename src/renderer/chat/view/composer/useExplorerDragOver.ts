import { type DragEvent, useState } from 'react';
import { hasExplorerDrag } from '../../../app/explorer/tree/explorerDrag';

/**
 * Tracks whether a file from the explorer is being dragged over an element. The pane around it handles the
 * drop.
 */
export function useExplorerDragOver() {
  const [over, setOver] = useState(false);
  return {
    over,
    handlers: {
      onDragOver: (event: DragEvent) => setOver(hasExplorerDrag(event)),
      onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) =>
        setOver(relatedTarget instanceof Node && currentTarget.contains(relatedTarget)),
      onDrop: () => setOver(false),
    },
  };
}
