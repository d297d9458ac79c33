import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach } from 'vitest';

const folders: string[] = [];
afterEach(() => {
  // Windows keeps a folder for a moment after its last file was closed.
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

/** An empty folder that goes with the test. */
export function temporaryFolder(): string {
  // macOS reaches its temporary files through a link.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-agent-')));
  folders.push(folder);
  return folder;
}
