import { HANDED_FILES } from '../shared/pageWire';
import type { Connection } from './Connection';

/**
 * A browser hides where a dropped, pasted or picked file lies; the shell can ask its own browser. That takes a
 * moment, so the event is held back and given to the page again once the paths are known: `pathForFile` has to
 * answer at once.
 */
export function trackFilePaths(connection: Pick<Connection, 'request'>): (file: object) => string {
  const paths = new WeakMap<object, string>();
  const replayed = new WeakSet<Event>();
  // One after the other: the page holds out the files of one event at a time.
  let turn = Promise.resolve();

  const hold = (event: Event, files: readonly File[], again: Event) => {
    const { target } = event;
    if (!target) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    replayed.add(again);
    turn = turn.then(async () => {
      const found = await pathsOf(connection, files);
      files.forEach((file, index) => {
        const path = found[index];
        if (path) paths.set(file, path);
      });
      target.dispatchEvent(again);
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
    // Only a file picker has a list of files.
    if (replayed.has(event) || !(target instanceof HTMLInputElement) || !target.files?.length) return;
    hold(event, [...target.files], new Event(type, { bubbles, composed }));
  };
  addEventListener('input', holdPicked, { capture: true });
  addEventListener('change', holdPicked, { capture: true });
  return (file) => paths.get(file) ?? '';
}

/** The event's own data is empty as soon as its listeners have returned. */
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
