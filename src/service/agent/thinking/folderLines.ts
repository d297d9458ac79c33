import { basename, dirname, sep } from 'node:path';
import { record } from '../../../shared/read';
import type { FolderList } from '../../../shared/records/fileTools';

/** Maximum number of names that are listed for each of several folders. */
const MAX_NAMES = 40;
/** Maximum number of names if there is only one folder, which can't hide others. */
const MAX_NAMES_ALONE = 400;

/**
 * Returns the output of `list_dir` with one line for each folder, upper folders first. A long list is cut off,
 * and a full folder would otherwise hide all others.
 */
export function folderLines(output: unknown): unknown {
  const { entries, ...rest } = (record(output) ?? {}) as Partial<FolderList>;
  if (!entries || entries.length < 2) return output;
  const folders = new Map<string, string[]>();
  for (const { path, kind } of entries) {
    const name = kind === 'folder' ? `${basename(path)}/` : basename(path);
    const names = folders.get(dirname(path));
    if (names) names.push(name);
    else folders.set(dirname(path), [name]);
  }
  const depthOf = (folder: string) => folder.split(sep).length;
  const sorted = [...folders].sort(([one], [other]) => depthOf(one) - depthOf(other));
  const most = folders.size === 1 ? MAX_NAMES_ALONE : MAX_NAMES;
  const lines = sorted.map(([folder, names]) => {
    const more = names.length - most;
    return `${folder}: ${names.slice(0, most).join(' | ')}${more > 0 ? ` | … and ${more} more` : ''}`;
  });
  return { ...rest, content: lines.join('\n') };
}
