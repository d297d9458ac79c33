import { execFile, spawn } from 'node:child_process';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Platform-specific operations on an installed app. */
export interface InstalledApp {
  /** File or folder that the next version replaces. */
  readonly path: string;
  /**
   * Returns the path of the next version in a downloaded file, or null if it is identical to the running
   * program. Unpacked files are placed in the folder `${path}.new`.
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

/** On macOS, the app is a folder that is signed as a whole, and a release is a ZIP archive of this folder. */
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
  // `open` passes its environment to the app.
  start: (env) => startDetached('open', ['-n', path], env),
});
