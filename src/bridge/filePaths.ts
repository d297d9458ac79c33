import { HANDED_FILES } from '../shared/pageWire';
import type { Connection } from './Connection';

/**
 * Returns a function that returns the path of a dropped, pasted or selected file. Browsers hide these paths
 * from pages, but the shell can request them from its browser. This takes a moment, while `pathForFile` must
 * respond immediately. Therefore the original event is stopped, and dispatched again when the paths are
 * known.
 */
export function trackFilePaths(connection: Pick<Connection, 'request'>): (file: object) => string {
  const paths = new WeakMap<object, string>();
  const replayed = new WeakSet<Event>();
  // Events are handled one after the other, because the page exposes only one list of files at a time.
  let turn = Promise.resolve();

  const hold = (event: Event, files: readonly File[], again: Event) => {
    const route = event.composedPath();
    event.preventDefault();
    event.stopImmediatePropagation();
    replayed.add(again);
    turn = turn.then(async () => {
      const found = await pathsOf(connection, files);
      files.forEach((file, index) => {
        const path = found[index];
        if (path) paths.set(file, path);
      });
      // The page may have replaced the target by now, for example a message that the agent is still writing.
      const target = route.find((place) => !(place instanceof Node) || place.isConnected);
      target?.dispatchEvent(again);
    });
  };

  const holdTransfer = (event: DragEvent | ClipboardEvent) => {
    const data = event instanceof DragEvent ? event.dataTransfer : event.clipboardData;
    if (replayed.has(event) || !data?.files.length) return;
    const files = [...data.files];
    hold(event, files, repeat(event, copyOf(data, files)));
  };
  addEventListener('drop', holdTransfer, { capture: true });
  addEventListener('paste', holdTransfer, { capture: true });

  const holdPicked = (event: Event) => {
    const { target, type, bubbles, composed } = event;
    // Only file inputs have a list of files.
    if (replayed.has(event) || !(target instanceof HTMLInputElement) || !target.files?.length) return;
    hold(event, [...target.files], new Event(type, { bubbles, composed }));
  };
  addEventListener('input', holdPicked, { capture: true });
  addEventListener('change', holdPicked, { capture: true });
  return (file) => paths.get(file) ?? '';
}

/** Copies the data of an event, because the browser clears the original after its listeners have returned. */
function copyOf(data: DataTransfer, files: readonly File[]): DataTransfer {
  const copy = new DataTransfer();
  for (const file of files) copy.items.add(file);
  for (const type of data.types) if (type !== 'Files') copy.setData(type, data.getData(type));
  return copy;
}

function repeat(event: DragEvent | ClipboardEvent, data: DataTransfer): Event {
  const travels = { bubbles: true, cancelable: true, composed: true };
  if (event instanceof ClipboardEvent)
    return new ClipboardEvent('paste', { ...travels, clipboardData: data });
  const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
  const place = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
  return new DragEvent('drop', { ...travels, ...place, dataTransfer: data });
}

async function pathsOf(
  connection: Pick<Connection, 'request'>,
  files: readonly File[],
): Promise<readonly string[]> {
  Object.defineProperty(globalThis, HANDED_FILES, { value: files, configurable: true });
  try {
    const call = { call: 'file-paths', count: files.length } as const;
    return (await connection.request((id) => ['surface-request', id, call])) as readonly string[];
  } catch {
    return [];
  } finally {
    Reflect.deleteProperty(globalThis, HANDED_FILES);
  }
}
