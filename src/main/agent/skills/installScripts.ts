import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import type { ScriptContents, ScriptEntry } from '../../../shared/protocol/rest';
import { fieldsOf } from '../../../shared/read';
import { isSafeRelativePath, placeIn } from '../../files/paths';
import { moveOver } from '../../files/replaceFile';
import { ToolError } from '../../os/toolError';

/**
 * Prefix of the temporary folders that hold downloaded scripts until all are complete. Folders left by a
 * crash are removed when the scripts are cleared.
 */
export const STAGING = '.staging-';

/** Reads a list of scripts from the service. Throws if an entry is invalid. */
export function scriptEntriesOf(files: unknown): readonly ScriptEntry[] {
  if (!Array.isArray(files)) throw new ToolError('exec_failed', 'files must be an array');
  return files.map((entry: unknown) => {
    const { path, sha256 } = fieldsOf(entry);
    if (isSafeRelativePath(path) && typeof sha256 === 'string' && /^[0-9a-f]{64}$/.test(sha256)) {
      return { path, sha256 };
    }
    throw new ToolError('exec_failed', `Invalid script entry: ${JSON.stringify(entry)}`);
  });
}

/** Returns the scripts that are missing from the folder or differ from the expected version. */
export async function differingScripts(
  root: string,
  entries: readonly ScriptEntry[],
): Promise<readonly ScriptEntry[]> {
  const hashes = await Promise.all(entries.map(({ path }) => hashAt(placeIn(root, path))));
  return entries.filter(({ sha256 }, index) => hashes[index] !== sha256);
}

/** Installs the downloaded scripts. Replaces none of them if the hash of any script is wrong. */
export async function installScripts(
  root: string,
  entries: readonly ScriptEntry[],
  { files = [] }: Partial<ScriptContents>,
): Promise<void> {
  const contents = new Map(files.map(({ path, content_b64 }) => [path, content_b64]));
  const staging = await mkdtemp(join(root, STAGING));
  try {
    for (const { path, sha256 } of entries) {
      const bytes = Buffer.from(contents.get(path) ?? '', 'base64');
      if (sha256Of(bytes) !== sha256) {
        const reason = `Hash mismatch for ${path}; nothing was replaced. Call get_scripts again.`;
        throw new ToolError('exec_failed', reason);
      }
      const staged = placeIn(staging, path);
      await mkdir(dirname(staged), { recursive: true });
      await writeFile(staged, bytes, path.endsWith('.sh') ? { mode: 0o755 } : {});
    }
    for (const { path } of entries) {
      const place = placeIn(root, path);
      await mkdir(dirname(place), { recursive: true });
      await moveOver(placeIn(staging, path), place);
    }
  } finally {
    await rm(staging, { recursive: true, force: true }).catch(() => {});
  }
}

/** Returns the hash of a file, or null if the file can't be read. */
async function hashAt(path: string): Promise<string | null> {
  const bytes = await readFile(path).catch(() => null);
  return bytes && sha256Of(bytes);
}
