import { toast } from 'sonner';

/**
 * Replaces the copied part of a table on the clipboard by the whole one, which arrives too late for the
 * browser's `copy` event. If that fails, `notice` tells the user what was copied.
 */
export async function copyWholeTable(load: () => Promise<string | null>, notice: string): Promise<void> {
  const replaced = new AbortController();
  const { signal } = replaced;
  const listener = () => replaced.abort();
  // The user may copy something else in the meantime.
  for (const type of ['copy', 'cut']) document.addEventListener(type, listener, { capture: true, signal });
  try {
    const text = await load();
    if (signal.aborted) return;
    if (text === null) toast.message(notice);
    else await navigator.clipboard.writeText(text);
  } catch {
    toast.message(notice);
  } finally {
    replaced.abort();
  }
}
