import { mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach } from 'vitest';

const folders: string[] = [];
afterEach(async () => {
  // Windows doesn't delete a folder until its last file is closed, which may take a moment.
  const options = { recursive: true, force: true, maxRetries: 10 };
  for (const folder of folders.splice(0)) await rm(folder, options);
});

/** Creates an empty folder that is deleted after the test. */
export function temporaryFolder(): string {
  // On macOS, the folder for temporary files is reached through a link.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-agent-')));
  folders.push(folder);
  return folder;
}
