import type { DragEvent } from 'react';
import type { ExplorerEntry, PickedFile } from '../../../shared/records/files';
import { isInsideProjectRoot } from './projectRoot';

/** How a row of the explorer travels to other parts of the page, and to other windows. */
const DRAG_TYPE = 'application/x-dolva-file';

let current: ExplorerEntry | null = null;

export function startExplorerDrag({ dataTransfer }: DragEvent, entry: ExplorerEntry): void {
  const { path, name, kind, size, ext } = entry;
  dataTransfer.setData(DRAG_TYPE, JSON.stringify({ path, name, kind, size, ext, mime: null }));
  dataTransfer.effectAllowed = 'copyMove';
  current = entry;
  // The browser tells no end of a drag whose row has gone from the page; the next move of the pointer does.
  window.addEventListener('dragend', endExplorerDrag, { capture: true, once: true });
  window.addEventListener('pointermove', endExplorerDrag, { capture: true, once: true });
}

/** What is being dragged out of this page's tree; a drag's own data can't be read before the drop. */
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
 * The file that a drop brings. Any web page can start a drag that names any file of this computer, so one that
 * did not begin in this page's tree may only name a file of the open folder.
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
