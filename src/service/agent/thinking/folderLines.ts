import { basename, dirname, sep } from 'node:path';
import { record } from '../../../shared/read';
import type { FolderList } from '../../../shared/records/fileTools';

type Entry = FolderList['entries'][number];

/** Maximum number of names that are listed for each of several folders. */
const MAX_NAMES = 40;
/** Maximum number of names if there is only one folder, which can't hide others. */
const MAX_NAMES_ALONE = 400;

/**
 * Returns the output of `list_dir` with one line for each folder, upper folders first, and in each folder the newest
 * files first. A long list is cut off, and a full folder would otherwise hide all others.
 */
export function folderLines(output: unknown): unknown {
  const { entries, ...rest } = (record(output) ?? {}) as Partial<FolderList>;
  if (!entries || entries.length < 2) return output;
  const folders = new Map<string, string[]>();
  const newestFirst = ({ modified: one = '~' }: Entry, { modified: other = '~' }: Entry) =>
    one === other ? 0 : one < other ? 1 : -1;
  for (const entry of [...entries].sort(newestFirst)) {
    const folder = dirname(entry.path);
    const names = folders.get(folder);
    if (names) names.push(described(entry));
    else folders.set(folder, [described(entry)]);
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

/** Returns a name as "Plan.pdf (1204 KB, 2026-12-31 14:05)". */
function described({ path, kind, size, modified }: Entry): string {
  const name = basename(path);
  if (kind === 'folder') return `${name}/`;
  if (modified === undefined) return name;
  // The Swedish notation of a date is the one of ISO, in local time.
  const date = new Date(modified).toLocaleString('sv').slice(0, '2026-12-31 14:05'.length);
  return `${name} (${Math.ceil(size / 1024)} KB, ${date})`;
}
