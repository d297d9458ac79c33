import { mkdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { mayWriteInto } from '../mayWriteInto';

/** Returns the folder that the system uses for temporary files if nobody has configured another one. */
export function usualTemporaryFolder(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string | null {
  if (platform !== 'win32') return '/tmp';
  return env.LOCALAPPDATA ? join(env.LOCALAPPDATA, 'Temp') : null;
}

/**
 * Makes this process and its children use another folder for temporary files if the configured one is missing
 * or write-protected. The browser doesn't start without such a folder.
 */
export async function ensureTemporaryFolder(usual: string | null, userData: string): Promise<void> {
  const configured = tmpdir();
  if (await mayWriteInto(configured)) return;
  let folder = usual;
  if (folder === null || !(await mayWriteInto(folder))) {
    folder = join(userData, 'tmp');
    await mkdir(folder, { recursive: true, mode: 0o700 });
  }
  console.warn(`[shell] Dolva can’t write to ${configured}, so it stores temporary files in ${folder}.`);
  for (const name of process.platform === 'win32' ? ['TEMP', 'TMP'] : ['TMPDIR']) process.env[name] = folder;
}
