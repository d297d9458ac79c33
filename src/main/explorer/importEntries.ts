import type { Stats } from 'node:fs';
import { copyFile, cp, lstat, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, parse, resolve } from 'node:path';
import type { ExplorerImportAnswer, ExplorerImportRequest, ItemFailure } from '../../shared/records/files';
import { moveOver } from '../files/replaceFile';
import { notAFolder } from './createEntry';
import { type ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import { ExplorerRefusal, explorerError } from './failures';
import { statusOrNull } from './statusOrNull';
import { unfinishedCopyName } from './unfinishedCopies';

const MAX_SOURCES = 1000;
const MAX_COPY_NAMES = 1000;

interface Target {
  readonly path: string;
  readonly realPath: string;
}

export async function importEntries(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerImportRequest,
  computer: string,
): Promise<ExplorerImportAnswer> {
  const { mode, sources } = request;
  if (mode !== 'copy' && mode !== 'move') {
    throw new ExplorerRefusal('unknown', 'Say whether to copy or move.');
  }
  if (!Array.isArray(sources) || sources.length === 0) {
    throw new ExplorerRefusal('unknown', 'Nothing to add.');
  }
  if (sources.length > MAX_SOURCES) {
    throw new ExplorerRefusal('unknown', `Add at most ${MAX_SOURCES} items at a time.`);
  }
  const target = await roots.resolveFolder(owner, request.targetDir);
  if (!(await stat(target.path)).isDirectory()) throw notAFolder();

  const imported: { from: string; to: string }[] = [];
  const failed: ItemFailure[] = [];
  for (const from of new Set(sources.filter((source) => typeof source === 'string'))) {
    try {
      if (!isAbsolutePath(from)) throw new ExplorerRefusal('unknown', 'The path must be absolute.');
      const to = await (mode === 'move'
        ? moveInto(roots, owner, from, target)
        : copyInto(roots, resolve(from), target, computer));
      if (to !== null) imported.push({ from, to });
    } catch (error) {
      const { code, message } = explorerError(error);
      failed.push({ path: from, code, message });
    }
  }
  return { imported, failed };
}

/** Moves an item into a folder. Returns null if it is already there. */
async function moveInto(
  roots: ExplorerRoots,
  owner: number,
  from: string,
  target: Target,
): Promise<string | null> {
  const { path } = await roots.resolveInRoot(owner, from, 'entry');
  const name = basename(path);
  if (roots.isSame(dirname(path), target.path)) return null;
  const source = await lstat(path);
  if (source.isDirectory()) {
    const realSource = join(await realpath(dirname(path)), name);
    if (roots.isWithin(realSource, target.realPath)) {
      throw new ExplorerRefusal('invalid_name', `"${name}" cannot be moved into itself.`);
    }
  }
  const to = join(target.path, name);
  if (await statusOrNull(to)) {
    const folder = basename(target.path) || target.path;
    throw new ExplorerRefusal('exists', `"${name}" already exists in "${folder}".`);
  }
  await rename(path, to);
  return to;
}

async function copyInto(
  roots: ExplorerRoots,
  from: string,
  target: Target,
  computer: string,
): Promise<string> {
  const source = await realpath(from);
  const status = await stat(source);
  const name = basename(from);
  // Reading from a pipe or a device might never end.
  if (name === '' || !(status.isDirectory() || status.isFile())) {
    throw new ExplorerRefusal('unknown', 'That item cannot be copied.');
  }
  if (status.isDirectory() && roots.isWithin(source, target.realPath)) {
    throw new ExplorerRefusal('invalid_name', `"${name}" cannot be copied into itself.`);
  }
  const to = join(target.path, await freeCopyName(target.path, name));
  await copyNew(source, status, to, computer);
  return to;
}

/**
 * Copies an item under a temporary name and renames it when it is complete. Otherwise, a full disk or a power
 * failure could leave an incomplete copy that looks complete.
 */
async function copyNew(source: string, status: Stats, to: string, computer: string): Promise<void> {
  const temporary = join(dirname(to), unfinishedCopyName(computer));
  try {
    if (status.isDirectory()) await cp(source, temporary, { recursive: true, verbatimSymlinks: true });
    else await copyFile(source, temporary);
    if (await statusOrNull(to)) throw new ExplorerRefusal('exists', `"${basename(to)}" already exists.`);
    await moveOver(temporary, to);
  } finally {
    await rm(temporary, { recursive: true, force: true });
  }
}

/** Returns the first free name in a folder: Plan.pdf, Plan copy.pdf, Plan copy 2.pdf and so on. */
async function freeCopyName(folder: string, name: string): Promise<string> {
  if (!(await statusOrNull(join(folder, name)))) return name;
  const { name: stem, ext } = parse(name);
  for (let attempt = 1; attempt <= MAX_COPY_NAMES; attempt++) {
    const candidate = `${stem} copy${attempt === 1 ? '' : ` ${attempt}`}${ext}`;
    if (!(await statusOrNull(join(folder, candidate)))) return candidate;
  }
  throw new ExplorerRefusal('exists', 'An item with that name already exists.');
}
