import { join } from 'node:path';
import type { ScriptEntry } from '../../../shared/protocol/rest';
import { fieldsOf } from '../../../shared/read';
import { ToolError } from '../../os/toolError';

/**
 * Whether a path stays inside the folder that it is joined to, on every platform. Used for paths from
 * outside.
 */
export function isSafeRelativePath(path: unknown): path is string {
  if (typeof path !== 'string' || path.includes('\\') || /^[a-z]:/i.test(path)) return false;
  return path.split('/').every((part) => part !== '' && part !== '.' && part !== '..');
}

/** Returns the path of a script in a folder. */
export function placeIn(folder: string, path: string): string {
  return join(folder, ...path.split('/'));
}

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
