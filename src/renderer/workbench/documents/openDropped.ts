import type { DragEvent } from 'react';
import { toast } from 'sonner';
import { droppedPaths } from '../../app/files/droppedPaths';
import { kindOnDisk } from '../../app/files/kindOnDisk';
import { openFileTab } from '../../app/tabs/documents';

/** Opens files that are dropped on the documents, unless the document handles the drop itself. */
export const dropHandlers = {
  onDragOver(event: DragEvent) {
    if (event.defaultPrevented || !event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  },
  onDrop(event: DragEvent) {
    if (event.defaultPrevented || !event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    void openDropped(droppedPaths(event.dataTransfer));
  },
};

async function openDropped(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    // The tab of a file that can't be accessed says why.
    if ((await kindOnDisk(path)) !== 'folder') openFileTab(path);
    else toast.message('Only files can be opened here. Drop folders on the explorer.');
  }
}
