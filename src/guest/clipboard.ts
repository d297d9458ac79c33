import { readClipboard, writeClipboard } from '../bridge/clipboard';
import type { ClipboardContent } from '../shared/webViewWire';

let isFilling = false;

// Runs in a hidden page. A browser without a display has a clipboard of its own, which only pages can access.
(navigator.clipboard as Clipboard & EventTarget).addEventListener('clipboardchange', async () => {
  if (!isFilling) dolvaGuest?.(JSON.stringify(await readClipboard()));
  isFilling = false;
});

/** Copies the content of the system clipboard into the browser's clipboard. */
async function fillClipboard(content: ClipboardContent): Promise<void> {
  if (Object.keys(content).length === 0) return;
  isFilling = true;
  await writeClipboard(content);
}

Object.assign(globalThis, { fillClipboard });
