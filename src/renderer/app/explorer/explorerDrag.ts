import type { DragEvent } from 'react';
import type { ExplorerEntry, PickedFile } from '../../../shared/records/files';
import { isInsideProjectRoot } from './projectRoot';

/** Data type for dragging files from the explorer to other parts of the page and to other windows. */
const DRAG_TYPE = 'application/x-dolva-file';

let current: ExplorerEntry | null = null;

export function startExplorerDrag({ dataTransfer }: DragEvent, entry: ExplorerEntry): void {
  const { path, name, kind, size, ext } = entry;
  dataTransfer.setData(DRAG_TYPE, JSON.stringify({ path, name, kind, size, ext, mime: null }));
  dataTransfer.effectAllowed = 'copyMove';
  current = entry;
  // The browser fires no `dragend` if the dragged row was removed from the page. The next pointer move then
  // ends the drag.
  window.addEventListener('dragend', endExplorerDrag, { capture: true, once: true });
  window.addEventListener('pointermove', endExplorerDrag, { capture: true, once: true });
}

/**
 * Returns the entry that is being dragged from this page's tree. The data of a drag event can't be read
 * before the drop.
 */
export function currentExplorerDrag(): ExplorerEntry | null {
  return current;
}

function endExplorerDrag(): void {
  current = null;
}

export function hasExplorerDrag({ dataTransfer }: DragEvent): boolean {
  return dataTransfer.types.includes(DRAG_TYPE);
}

/**
 * Returns the dropped file. Any web page can start a drag that names any file on this computer. Unless the
 * drag started in this tree, only files in the open folder are accepted.
 */
export function readExplorerDrag({ dataTransfer }: DragEvent): PickedFile | null {
  const file = parsePayload(dataTransfer.getData(DRAG_TYPE));
  if (file === null || file.path === current?.path) return file;
  const climbsOut = file.path.split(/[/\\]/).includes('..');
  return isInsideProjectRoot(file.path) && !climbsOut ? file : null;
}

function parsePayload(text: string): PickedFile | null {
  let data: unknown;
  try {
    data = JSON.parse(text);
  } catch {
    return null;
  }
  const { path, name, kind, size, ext } = Object(data) as Partial<Record<keyof PickedFile, unknown>>;
  if (typeof path !== 'string' || typeof name !== 'string') return null;
  return {
    path,
    name,
    kind: kind === 'folder' ? 'folder' : 'file',
    size: typeof size === 'number' ? size : 0,
    ext: typeof ext === 'string' ? ext : '',
    mime: null,
  };
}
