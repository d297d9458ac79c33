import type { ScriptEntry } from '../../../shared/protocol/rest';
import { fieldsOf } from '../../../shared/read';
import { isSafeRelativePath } from '../../files/paths';
import { ToolError } from '../../os/toolError';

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
