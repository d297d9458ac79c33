import { readFile } from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import { sha256Of } from '../../node/sha256';
import type { ScriptContents, ScriptSync } from '../../shared/protocol/rest';
import { missing } from '../failure';

/**
 * Provides scripts for the agent on the user's machine. The service includes none: whoever runs it puts them
 * into its folder, for example as `scripts/rhino/scripts/run.py`.
 */
export class Scripts {
  readonly #folder: string;

  constructor(dataFolder: string) {
    this.#folder = resolve(dataFolder, 'scripts');
  }

  async contents(paths: readonly string[]): Promise<ScriptContents> {
    const files = await Promise.all(
      paths.map(async (path) => {
        const bytes = await this.#read(path);
        if (!bytes) throw missing('script');
        return { path, content_b64: bytes.toString('base64') };
      }),
    );
    return { files };
  }

  /** Returns the hashes of the scripts that still exist, and the paths of those that were removed. */
  async sync(paths: readonly string[]): Promise<ScriptSync> {
    const found = await Promise.all(paths.map(async (path) => ({ path, bytes: await this.#read(path) })));
    return {
      files: found.flatMap(({ path, bytes }) => {
        return bytes ? { path, sha256: sha256Of(bytes) } : [];
      }),
      removed: found.flatMap(({ path, bytes }) => (bytes ? [] : path)),
    };
  }

  /** Returns null if there is no such script. */
  async #read(path: string): Promise<Buffer | null> {
    const place = resolve(this.#folder, path);
    if (!place.startsWith(this.#folder + sep)) return null;
    return readFile(place).catch(() => null);
  }
}
