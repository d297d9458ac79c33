import type { DragEvent } from 'react';
import { FolderStore } from '../folders/FolderStore';

/** Opens a folder that was dropped on the page; dropped files do nothing. */
export async function openDroppedFolder({ dataTransfer }: DragEvent): Promise<void> {
  const [file] = dataTransfer.files;
  const path = file ? dolva.fs.pathForFile(file) : '';
  if (path === '') return;
  const { kind } = await dolva.fs.stat(path);
  if (kind === 'folder') await FolderStore.getState().openPath(path);
}
