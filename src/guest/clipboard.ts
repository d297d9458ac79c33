import { readClipboard, writeClipboard } from '../bridge/clipboard';
import type { ClipboardContent } from '../shared/webViewWire';

let isFilling = false;

// Runs in a page of its own that nobody sees: headless, a browser keeps a clipboard to itself.
(navigator.clipboard as Clipboard & EventTarget).addEventListener('clipboardchange', async () => {
  if (!isFilling) dolvaGuest?.(JSON.stringify(await readClipboard()));
  isFilling = false;
});

/** Gives the web pages what the system's clipboard holds. */
async function fillClipboard(content: ClipboardContent): Promise<void> {
  if (Object.keys(content).length === 0) return;
  isFilling = true;
  await writeClipboard(content);
}

Object.assign(globalThis, { fillClipboard });
