import { copyFile, cp, lstat, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, parse, resolve } from 'node:path';
import { errorCodeOf } from '../../node/errorCodeOf';
import { inBatches } from '../../shared/inBatches';
import type { ExplorerImportAnswer, ExplorerImportRequest, ItemFailure } from '../../shared/records/files';
import { ExplorerRefusal, explorerError } from '../files/failures';
import { itemsBelow } from '../files/itemsBelow';
import { moveOver } from '../files/replaceFile';
import { createTaskQueue } from '../taskQueue';
import { notAFolder } from './createEntry';
import { type ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import type { RunningCopies } from './RunningCopies';
import { statusOrNull } from './statusOrNull';
import { unfinishedCopyName } from './unfinishedCopies';

const MAX_SOURCES = 1000;
const MAX_COPY_NAMES = 1000;
const STATUS_READS = 64;

interface Target {
  readonly path: string;
  readonly realPath: string;
}

export interface Copying {
  /** Mark of this computer in the names of unfinished copies. */
  readonly computer: string;
  readonly copies: RunningCopies;
}

/**
 * Runs the last step of each copy: choosing a free name and taking it. Two copies that end at the same time
 * would otherwise choose the same name.
 */
const naming = createTaskQueue();

export async function importEntries(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerImportRequest,
  copying: Copying,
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
        ? moveInto(roots, owner, from, target, copying)
        : copyInto(roots, resolve(from), target, copying));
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
  copying: Copying,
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
  await copying.copies.check(path);
  const refuseTakenName = async () => {
    if (!(await statusOrNull(join(target.path, name)))) return name;
    const folder = basename(target.path) || target.path;
    throw new ExplorerRefusal('exists', `"${name}" already exists in "${folder}".`);
  };
  const to = join(target.path, await refuseTakenName());
  try {
    await rename(path, to);
    return to;
  } catch (error) {
    if (errorCodeOf(error) !== 'EXDEV') throw error;
  }
  return moveToOtherDrive(path, target, copying, refuseTakenName);
}

/** Copies an item to a folder on another drive, and removes the original when the copy is complete. */
async function moveToOtherDrive(
  path: string,
  target: Target,
  copying: Copying,
  chooseName: () => Promise<string>,
): Promise<string> {
  const name = basename(path);
  const before = await contentMark(path);
  const copy = (temporary: string) =>
    cp(path, temporary, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true });
  const to = await copyNew(copy, target, copying, async () => {
    if ((await contentMark(path)) !== before) {
      throw new ExplorerRefusal('busy', `"${name}" has changed while it was copied to the other drive.`);
    }
    return chooseName();
  });
  try {
    await rm(path, { recursive: true });
  } catch (error) {
    const { code, message } = explorerError(error);
    throw new ExplorerRefusal(code, `It was copied, but the original could not be removed. ${message}`);
  }
  return to;
}

/** Returns a text that changes with any file in a folder, or with the file at this path. */
async function contentMark(path: string): Promise<string> {
  const status = await lstat(path);
  const names: string[] = [];
  if (status.isDirectory()) for await (const item of itemsBelow(path)) names.push(item.path);
  const marks = await inBatches(['', ...names.sort()], STATUS_READS, async (name) => {
    const { size, mtimeMs } = await lstat(join(path, name));
    return `${name} ${size} ${mtimeMs}`;
  });
  return marks.join('\n');
}

async function copyInto(
  roots: ExplorerRoots,
  from: string,
  target: Target,
  copying: Copying,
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
  const copy = (temporary: string) =>
    status.isDirectory()
      ? cp(source, temporary, { recursive: true, verbatimSymlinks: true })
      : copyFile(source, temporary);
  return copyNew(copy, target, copying, () => freeCopyName(target.path, name));
}

/**
 * Copies an item under a temporary name and renames it when it is complete. Otherwise, a full disk or a power
 * failure could leave an incomplete copy that looks complete. The name is chosen at the end, because another
 * item may have taken it during the copy.
 */
function copyNew(
  copy: (temporary: string) => Promise<void>,
  folder: Target,
  { computer, copies }: Copying,
  chooseName: () => Promise<string>,
): Promise<string> {
  return copies.run(folder.realPath, async () => {
    const temporary = join(folder.path, unfinishedCopyName(computer));
    try {
      await copy(temporary);
      return await naming(async () => {
        const to = join(folder.path, await chooseName());
        await moveOver(temporary, to);
        return to;
      });
    } finally {
      await rm(temporary, { recursive: true, force: true });
    }
  });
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
