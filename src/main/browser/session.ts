import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { BrowserDownload, ShellBrowser } from '../../shell/browser';
import { isFileAddress } from './rules';

const PERMISSIONS = ['clipboard-sanitized-write', 'fullscreen', 'pointerLock'];
/** What local report pages hand back; it belongs beside them. */
const DECISIONS = 'audit-decisions.json';

/** What all web pages of the built-in browser share. */
export function setupBrowserSession(browser: ShellBrowser): void {
  browser.permissions = PERMISSIONS;
  browser.onDownload.on(saveDecisionsBesideReport);
}

function saveDecisionsBesideReport({ suggestedName, startedBy, saveAs }: BrowserDownload): void {
  if (suggestedName !== DECISIONS || !isFileAddress(startedBy)) return;
  try {
    saveAs(join(dirname(fileURLToPath(startedBy)), DECISIONS));
  } catch {
    // An address that is no path; the download goes the way of all others.
  }
}
