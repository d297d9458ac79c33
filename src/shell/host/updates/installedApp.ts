import { execFile, spawn } from 'node:child_process';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** What differs between systems in how a packed build lies on the disk. */
export interface InstalledApp {
  /** The file or folder that the next version replaces. */
  readonly path: string;
  /**
   * Returns the path of the next version in a downloaded file, or null if it holds the very program that runs.
   * Whatever it unpacks lies in a folder `${path}.new`.
   */
  unpack(download: string): Promise<string | null>;
  start(env: NodeJS.ProcessEnv): void;
}

function startDetached(program: string, args: readonly string[], env: NodeJS.ProcessEnv): void {
  spawn(program, args, { detached: true, stdio: 'ignore', env }).unref();
}

export function installedApp(program: string): InstalledApp {
  const [bundle] = /^.*\.app(?=\/Contents\/MacOS\/)/.exec(program) ?? [];
  return bundle === undefined
    ? {
        path: program,
        unpack: async (download) => download,
        start: (env) => startDetached(program, [], env),
      }
    : macBundle(bundle, program);
}

/** On macOS, the app is a folder that is signed as a whole, and a release is a ZIP archive of it. */
const macBundle = (path: string, program: string): InstalledApp => ({
  path,
  async unpack(download) {
    const folder = `${path}.new`;
    const next = join(folder, 'Dolva.app');
    const remove = () => rm(folder, { recursive: true, force: true });
    await remove();
    try {
      await run('ditto', ['-x', '-k', download, folder]);
      await run('codesign', ['--verify', '--strict', next]);
      await rm(download);
      const current = await readFile(program);
      if (!current.equals(await readFile(join(next, 'Contents/MacOS/Dolva')))) return next;
    } catch (cause) {
      await remove();
      throw new Error('The downloaded update is damaged.', { cause });
    }
    await remove();
    return null;
  },
  // It hands its own environment on to the app.
  start: (env) => startDetached('open', ['-n', path], env),
});
