import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { BrowserDownload, ShellBrowser } from '../../shell/browser';
import { isFileAddress } from './rules';

const PERMISSIONS = ['clipboard-sanitized-write', 'fullscreen', 'pointerLock'];
/** File that local report pages save. It is stored in the folder of the report. */
const DECISIONS = 'audit-decisions.json';

/** Sets the permissions and the download handling of all web pages in the built-in browser. */
export function setupBrowserSession(browser: ShellBrowser): void {
  browser.permissions = PERMISSIONS;
  browser.onDownload.on(saveDecisionsBesideReport);
}

function saveDecisionsBesideReport({ suggestedName, startedBy, saveAs }: BrowserDownload): void {
  if (suggestedName !== DECISIONS || !isFileAddress(startedBy)) return;
  try {
    saveAs(join(dirname(fileURLToPath(startedBy)), DECISIONS));
  } catch {
    // The address can't be converted to a path, so the file is downloaded as usual.
  }
}
