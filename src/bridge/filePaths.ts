import type { Connection } from './Connection';

/**
 * A browser hides where a dropped or pasted file lies; the shell can ask its own browser. That takes a
 * moment, so the event is held back and given to the page again once the paths are known: `pathForFile`
 * has to answer at once.
 */
export function learnFilePaths(connection: Pick<Connection, 'request'>): (file: object) => string {
  const paths = new WeakMap<object, string>();
  const replayed = new WeakSet<Event>();
  // One after the other: the page holds out the files of one event at a time.
  let turn = Promise.resolve();

  const hold = (event: DragEvent | ClipboardEvent) => {
    const data = event instanceof DragEvent ? event.dataTransfer : event.clipboardData;
    const { target } = event;
    if (replayed.has(event) || !target || !data || data.files.length === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const files = [...data.files];
    const copy = copyOf(data, files);
    turn = turn.then(async () => {
      const found = await pathsOf(connection, files);
      files.forEach((file, index) => {
        const path = found[index];
        if (path) paths.set(file, path);
      });
      const again = repeat(event, copy);
      replayed.add(again);
      target.dispatchEvent(again);
    });
  };
  addEventListener('drop', hold, { capture: true });
  addEventListener('paste', hold, { capture: true });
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

/** The shell looks the files up in the page by this name. */
const HANDED_OVER = 'dolvaHandedFiles';

async function pathsOf(
  connection: Pick<Connection, 'request'>,
  files: readonly File[],
): Promise<readonly string[]> {
  Object.defineProperty(globalThis, HANDED_OVER, { value: files, configurable: true });
  try {
    const call = { call: 'file-paths', count: files.length } as const;
    return (await connection.request((id) => ['surface-request', id, call])) as readonly string[];
  } catch {
    return [];
  } finally {
    Reflect.deleteProperty(globalThis, HANDED_OVER);
  }
}
