import type { Stats } from 'node:fs';
import { lstat, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { foldedText } from '../../../../shared/foldedText';
import { inBatches } from '../../../../shared/inBatches';
import type { FolderList } from '../../../../shared/records/fileTools';
import { withCloudEntries } from '../../../files/cloudFiles';
import { extensionOf } from '../../../files/paths';
import { ToolError } from '../../../os/toolError';
import { byName, isHidden, leftOutFolders } from '../../listing/fileRules';
import { type FunctionTool, logLine } from '../tool';
import { boolArg, intArg, optionalStringArg, pathArg } from '../toolArguments';

type Entry = FolderList['entries'][number];

const MAX_ENTRIES = 2000;
const ENDED_EARLY = `There are more than these ${MAX_ENTRIES} entries. To find a file, give the beginning of its name as “name”.`;
const MAX_DEPTH = 10;
const STATUS_READS_AT_ONCE = 64;

interface FoundEntry {
  readonly path: string;
  readonly isFolder: boolean;
}

export const listDirTool: FunctionTool<'path' | 'depth' | 'name' | 'include_hidden'> = async (
  args,
  call,
  services,
) => {
  const path = await pathArg(args, 'path', call, services);
  const name = optionalStringArg(args, 'name');
  const beginning = foldedText(name ?? '');
  const depth = intArg(args, 'depth', { fallback: name ? MAX_DEPTH : 1, min: 0, max: MAX_DEPTH });
  const includeHidden = boolArg(args, 'include_hidden', false);
  const only = name ? ` ${JSON.stringify(name)}` : '';
  logLine(`ƒ list_dir ${path} (depth ${depth})${only}`, call, services);
  const found = await stat(path).catch(() => null);
  if (!found) throw new ToolError('exec_failed', `list_dir: path does not exist: ${path}`);
  if (!found.isDirectory()) return answer([fileEntry(path, found)], false);

  const paths: FoundEntry[] = [];
  /** Files with exactly this name, which mustn't be missing because many other names begin in the same way. */
  const exact: FoundEntry[] = [];
  let truncated = false;
  const walk = async (folder: string, levels: number): Promise<void> => {
    if (levels === 0) return;
    services.refuseWhenStopped(call.context.run_id);
    const children = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const isLeftOut = leftOutFolders(folder, children);
    // Sorting is slow in a folder with many files, so the files with other names are removed first.
    const listed = withCloudEntries(folder, children).filter(
      (child) => child.isDirectory() || foldedText(child.name).startsWith(beginning),
    );
    for (const child of listed.sort(byName)) {
      const isFolder = child.isDirectory();
      if ((!includeHidden && isHidden(child.name)) || (isFolder && isLeftOut(child.name))) continue;
      if (!isFolder && !child.isFile()) continue;
      const childPath = join(folder, child.name);
      if (!isFolder || !name) {
        const whole = foldedText(child.name);
        const isExact = beginning !== '' && [whole, whole.replace(/\.[^.]*$/, '')].includes(beginning);
        const list = isExact ? exact : paths;
        if (list.length < MAX_ENTRIES) list.push({ path: childPath, isFolder });
        else truncated = true;
      }
      if (truncated && !name) return;
      if (isFolder) await walk(childPath, levels - 1);
    }
  };
  await walk(path, depth);

  const all = [...exact, ...paths];
  const entries = await inBatches(
    all.slice(0, MAX_ENTRIES),
    STATUS_READS_AT_ONCE,
    async (entry): Promise<Entry> =>
      entry.isFolder
        ? { path: entry.path, kind: 'folder', size: 0, ext: '' }
        : fileEntry(entry.path, await lstat(entry.path).catch(() => null)),
  );
  return answer(entries, truncated || all.length > MAX_ENTRIES);
};

function answer(entries: readonly Entry[], truncated: boolean): { readonly output: FolderList } {
  // The note comes first, because the agent's model only gets the beginning of a long list.
  return { output: { ...(truncated && { note: ENDED_EARLY }), truncated, entries } };
}

function fileEntry(path: string, status: Stats | null): Entry {
  return { path, kind: 'file', size: status?.size ?? 0, ext: extensionOf(path) };
}
