import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ChromiumProcess } from '../chromium/ChromiumProcess';

const MANIFEST = JSON.stringify({
  manifest_version: 3,
  name: 'Dolva',
  version: '1',
  permissions: ['webRequest', 'webRequestAuthProvider', 'scripting'],
  host_permissions: ['<all_urls>'],
  background: { service_worker: 'worker.js' },
});

/**
 * Script of the extension. An event tells the guest script in the page that a password was refused. If the whole page
 * needs a password, it fails to load, which the app shows.
 */
const WORKER = `chrome.webRequest.onAuthRequired.addListener(
  ({ type, tabId }) => {
    if (type === 'main_frame') return {};
    const func = () => void dispatchEvent(new Event('dolva-password-refused'));
    chrome.scripting.executeScript({ target: { tabId }, func }).catch(() => {});
    return { cancel: true };
  },
  { urls: ['<all_urls>'] },
  ['blocking'],
)`;

/**
 * Refuses frames, images and requests of scripts that need a password. The browser would ask for it in an invisible
 * dialog, and the page would not respond to clicks until then. Only an extension can refuse passwords without receiving
 * everything that the page uploads. The browser forgets the extension when it ends.
 */
export async function refusePasswords(browser: ChromiumProcess, folder: string): Promise<void> {
  try {
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, 'manifest.json'), MANIFEST);
    await writeFile(join(folder, 'worker.js'), WORKER);
    await browser.send('Extensions.loadUnpacked', { path: folder });
  } catch (error) {
    // Administrators can forbid extensions.
    console.warn('[browser] web pages that need a password may stop responding:', error);
  }
}
