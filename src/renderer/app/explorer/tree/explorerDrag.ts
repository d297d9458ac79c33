import type { DragEvent } from 'react';
import type { ExplorerEntry, PickedFile } from '../../../../shared/records/files';
import { isInsideProjectRoot } from '../state/projectRoot';

/** Data type for dragging files from the explorer to other parts of the page and to other windows. */
const DRAG_TYPE = 'application/x-dolva-file';

/** Distance in pixels from its start within which a drag counts as a click that has slipped. */
const SLIP_PX = 12;

/** Drag event of the DOM or of React. */
interface Transfer {
  readonly dataTransfer: DataTransfer | null;
}

let current: ExplorerEntry | null = null;
let startedAt = { x: 0, y: 0 };

export function startExplorerDrag(event: DragEvent, entry: ExplorerEntry): void {
  const { dataTransfer, clientX, clientY } = event;
  const { path, name, kind, size, ext } = entry;
  dataTransfer.setData(DRAG_TYPE, JSON.stringify({ path, name, kind, size, ext, mime: null }));
  dataTransfer.effectAllowed = 'copyMove';
  current = entry;
  startedAt = { x: clientX, y: clientY };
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

/** Whether the pointer is still so close to the start of the drag that the user may only have meant to click. */
export const isExplorerSlip = ({ clientX, clientY }: DragEvent): boolean =>
  Math.hypot(clientX - startedAt.x, clientY - startedAt.y) < SLIP_PX;

function endExplorerDrag(): void {
  current = null;
}

export function hasExplorerDrag({ dataTransfer }: Transfer): boolean {
  return dataTransfer?.types.includes(DRAG_TYPE) === true;
}

/**
 * Returns the dropped file. Any web page can start a drag that names any file on this computer. Unless the
 * drag started in this tree, only files in the open folder are accepted.
 */
export function readExplorerDrag({ dataTransfer }: Transfer): PickedFile | null {
  const file = parsePayload(dataTransfer?.getData(DRAG_TYPE) ?? '');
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
