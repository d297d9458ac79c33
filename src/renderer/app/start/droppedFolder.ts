import type { DragEvent } from 'react';
import { kindOnDisk } from '../files/kindOnDisk';
import { FolderStore } from '../folders/FolderStore';

/** Opens a folder that was dropped on the page. Ignores dropped files. */
export async function openDroppedFolder({ dataTransfer }: DragEvent): Promise<void> {
  const [file] = dataTransfer.files;
  const path = file ? dolva.fs.pathForFile(file) : '';
  if (path === '') return;
  if ((await kindOnDisk(path)) === 'folder') await FolderStore.getState().openPath(path);
}
