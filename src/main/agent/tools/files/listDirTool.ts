import type { Stats } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { foldedText } from '../../../../shared/foldedText';
import { inBatches } from '../../../../shared/inBatches';
import type { FolderList } from '../../../../shared/records/fileTools';
import { shortened } from '../../../../shared/shortened';
import { STATUS_READS } from '../../../../shell/answering';
import { withCloudEntries } from '../../../files/cloudFiles';
import { extensionOf } from '../../../files/paths';
import { statusAt } from '../../../files/statusAt';
import { ToolError } from '../../../os/toolError';
import { byName, isHidden, leftOutFolders } from '../../listing/fileRules';
import { type FunctionTool, logLine } from '../tool';
import { boolArg, intArg, optionalStringArg, pathArg } from '../toolArguments';
import { globFilter } from './search/patterns';

type Entry = FolderList['entries'][number];

const MAX_ENTRIES = 2000;
const ENDED_EARLY = `There are more than these ${MAX_ENTRIES} entries. To find a file, give the beginning of its name as “name”.`;
const MAX_DEPTH = 10;
/** Maximum number of folders that a result names as unreadable. */
const MAX_UNREADABLE = 20;

interface FoundEntry {
  readonly path: string;
  readonly isFolder: boolean;
  /** Whether the entry is part of the result. Folders aren't if files are searched by name. */
  readonly isListed: boolean;
  readonly inside: FoundEntry[];
}

export const listDirTool: FunctionTool<'path' | 'depth' | 'name' | 'include_hidden'> = async (
  args,
  call,
  services,
) => {
  const path = await pathArg(args, 'path', call, services);
  // Some models pass a path or a pattern. An empty list would tell them that there is no such file.
  const name = optionalStringArg(args, 'name')
    ?.trim()
    .replace(/^.*[\\/]/s, '');
  const beginning = foldedText(name ?? '');
  const isWanted = name?.includes('*')
    ? globFilter(name)
    : (file: string) => foldedText(file).startsWith(beginning);
  // Some models fill in every argument, but a file that is deeper must not seem to be missing.
  const depth = name ? MAX_DEPTH : intArg(args, 'depth', { fallback: 1, min: 0, max: MAX_DEPTH });
  const includeHidden = boolArg(args, 'include_hidden', false);
  const only = name ? ` ${JSON.stringify(name)}` : '';
  logLine(`ƒ list_dir ${path} (depth ${depth})${only}`, call, services);
  const found = await statusAt(path);
  if (!found) throw new ToolError('exec_failed', `list_dir: path does not exist: ${path}`);
  if (!found.isDirectory()) return answer([fileEntry(path, found)], false, []);

  const top: FoundEntry = { path, isFolder: true, isListed: false, inside: [] };
  /** Files with exactly this name, which mustn't be missing because many other names begin in the same way. */
  const exact: FoundEntry[] = [];
  const unreadable: string[] = [];
  let count = 0;
  let truncated = false;
  /** Reads a folder, and returns the folders in it. */
  const read = async (folder: FoundEntry): Promise<readonly FoundEntry[]> => {
    services.refuseWhenStopped(call.context.run_id);
    const children = await readdir(folder.path, { withFileTypes: true }).catch(() => {
      unreadable.push(folder.path);
      return [];
    });
    const isLeftOut = leftOutFolders(folder.path, children);
    // Sorting is slow in a folder with many files, so the files with other names are removed first.
    const wanted = withCloudEntries(folder.path, children).filter(
      (child) => child.isDirectory() || isWanted(child.name),
    );
    for (const child of wanted.sort(byName)) {
      const isFolder = child.isDirectory();
      if ((!includeHidden && isHidden(child.name)) || (isFolder && isLeftOut(child.name))) continue;
      if (!isFolder && !child.isFile()) continue;
      const isListed = !isFolder || !name;
      const entry: FoundEntry = { path: join(folder.path, child.name), isFolder, isListed, inside: [] };
      const whole = foldedText(child.name);
      const isExact = beginning !== '' && [whole, whole.replace(/\.[^.]*$/, '')].includes(beginning);
      if (isListed && isExact && exact.length < MAX_ENTRIES) exact.push(entry);
      else if (!isListed || count < MAX_ENTRIES) folder.inside.push(entry);
      else truncated = true;
      if (isListed && !isExact) count += 1;
      if (truncated && !name) break;
    }
    return folder.inside.filter((entry) => entry.isFolder);
  };
  // Upper folders are read first, so that a full folder doesn't hide those beside it.
  let folders: readonly FoundEntry[] = [top];
  for (let level = 0; level < depth; level += 1) {
    const next: FoundEntry[] = [];
    for (const folder of folders) if (!truncated || name) next.push(...(await read(folder)));
    folders = next;
  }

  const all = [...exact, ...listedIn(top)];
  const entries = await inBatches(
    all.slice(0, MAX_ENTRIES),
    STATUS_READS,
    async (entry): Promise<Entry> =>
      entry.isFolder
        ? { path: entry.path, kind: 'folder', size: 0, ext: '' }
        : fileEntry(entry.path, await lstat(entry.path).catch(() => null)),
  );
  return answer(entries, truncated || all.length > MAX_ENTRIES, unreadable);
};

/** Returns the listed entries below a folder, each followed by what is in it. */
function listedIn({ inside }: FoundEntry): readonly FoundEntry[] {
  return inside.flatMap((entry) => [...(entry.isListed ? [entry] : []), ...listedIn(entry)]);
}

function answer(
  entries: readonly Entry[],
  truncated: boolean,
  unreadable: readonly string[],
): { readonly output: FolderList } {
  // The entries come last, because the agent's model only gets the beginning of a long list.
  return {
    output: {
      ...(truncated && { note: ENDED_EARLY }),
      ...(unreadable.length > 0 && { folders_unreadable: shortened(unreadable, MAX_UNREADABLE) }),
      truncated,
      entries,
    },
  };
}

function fileEntry(path: string, status: Stats | null): Entry {
  const modified = status?.mtime.toISOString();
  return { path, kind: 'file', size: status?.size ?? 0, ext: extensionOf(path), modified };
}
