import { mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestEnd } from '../../cad/testing/onTestEnd';

/**
 * Creates an empty folder that is deleted at the end of the test, after everything that was opened later has
 * been closed with `onTestEnd`.
 */
export function temporaryFolder(): string {
  // On macOS, the folder for temporary files is reached through a link.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-agent-')));
  // Windows doesn't delete a folder until its last file is closed, which may take a moment.
  onTestEnd(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }));
  return folder;
}
