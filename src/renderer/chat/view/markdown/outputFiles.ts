import { isAbsolutePath } from '../../../app/files/paths';
import { fileNameOf } from '../../../kit/text/text';
import type { OutputFile } from '../../client/sessionTypes';

/**
 * Returns the files that the agent lists in a `dolva-output` block, either as JSON or with one path on each
 * line.
 */
export function parseOutputBlock(body: string): readonly OutputFile[] {
  const all = filesOfJson(body);
  if (all && all.length > 0) return all;
  return body.split('\n').flatMap((row) => {
    const line = row
      .trim()
      .replace(/^[-*] /, '')
      .trim();
    return filesOfJson(line) ?? (isAbsolutePath(line) ? [{ path: line, name: fileNameOf(line) }] : []);
  });
}

/** Returns null if the text is not JSON. */
function filesOfJson(text: string): readonly OutputFile[] | null {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return null;
  }
  return [value].flat().flatMap((entry) => {
    const { path, name } = (entry ?? {}) as { readonly path?: unknown; readonly name?: unknown };
    if (typeof path !== 'string' || !isAbsolutePath(path.trim())) return [];
    const named = typeof name === 'string' && name.trim() !== '';
    return [{ path: path.trim(), name: named ? name : fileNameOf(path.trim()) }];
  });
}
