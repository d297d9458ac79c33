import type { Stats } from 'node:fs';
import { lstat, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { inBatches } from '../../../../shared/inBatches';
import type { FolderList } from '../../../../shared/records/fileTools';
import { withCloudEntries } from '../../../files/cloudFiles';
import { extensionOf } from '../../../files/paths';
import { ToolError } from '../../../os/toolError';
import { byName, isHidden, leftOutFolders } from '../../listing/fileRules';
import { type FunctionTool, logLine } from '../tool';
import { boolArg, intArg, pathArg } from '../toolArguments';

type Entry = FolderList['entries'][number];

const MAX_ENTRIES = 2000;
const STATUS_READS_AT_ONCE = 64;

export const listDirTool: FunctionTool<'path' | 'depth' | 'include_hidden'> = async (
  args,
  call,
  services,
) => {
  const path = await pathArg(args, 'path', call, services);
  const depth = intArg(args, 'depth', { fallback: 1, min: 0, max: 10 });
  const includeHidden = boolArg(args, 'include_hidden', false);
  logLine(`ƒ list_dir ${path} (depth ${depth})`, call, services);
  const found = await stat(path).catch(() => null);
  if (!found) throw new ToolError('exec_failed', `list_dir: path does not exist: ${path}`);
  if (!found.isDirectory()) return answer([fileEntry(path, found)], false);

  const paths: { readonly path: string; readonly isFolder: boolean }[] = [];
  let truncated = false;
  const walk = async (folder: string, levels: number): Promise<void> => {
    if (levels === 0) return;
    services.refuseWhenStopped(call.context.run_id);
    const children = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const isLeftOut = leftOutFolders(folder, children);
    for (const child of withCloudEntries(folder, children).sort(byName)) {
      const isFolder = child.isDirectory();
      if ((!includeHidden && isHidden(child.name)) || (isFolder && isLeftOut(child.name))) continue;
      if (!isFolder && !child.isFile()) continue;
      truncated ||= paths.length === MAX_ENTRIES;
      if (truncated) return;
      const childPath = join(folder, child.name);
      paths.push({ path: childPath, isFolder });
      if (isFolder) await walk(childPath, levels - 1);
    }
  };
  await walk(path, depth);

  const entries = await inBatches(
    paths,
    STATUS_READS_AT_ONCE,
    async (entry): Promise<Entry> =>
      entry.isFolder
        ? { path: entry.path, kind: 'folder', size: 0, ext: '' }
        : fileEntry(entry.path, await lstat(entry.path).catch(() => null)),
  );
  return answer(entries, truncated);
};

function answer(entries: readonly Entry[], truncated: boolean): { readonly output: FolderList } {
  return { output: { entries, truncated } };
}

function fileEntry(path: string, status: Stats | null): Entry {
  return { path, kind: 'file', size: status?.size ?? 0, ext: extensionOf(path) };
}
