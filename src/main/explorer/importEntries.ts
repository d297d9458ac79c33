import { lstat, rename, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { errorCodeOf } from '../../node/errorCodeOf';
import { realPathOf } from '../../node/realPathOf';
import type { ExplorerImportAnswer, ExplorerImportRequest, ItemFailure } from '../../shared/records/files';
import { suffixedName } from '../../shell/suffixedName';
import { ExplorerRefusal, explorerError } from '../files/failures';
import { moveOver } from '../files/replaceFile';
import { createTaskQueue } from '../taskQueue';
import { type Content, copyComplete, removeCopied } from './copyComplete';
import { existsHere, notAFolder } from './createEntry';
import { type ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import type { RunningCopies } from './RunningCopies';
import { refuseUnreachable, whileReachable } from './reachable';
import { statusOrNull } from './statusOrNull';
import { removeCopy, unfinishedCopyName } from './unfinishedCopies';

const MAX_SOURCES = 1000;
const MAX_COPY_NAMES = 1000;
/**
 * Time in ms that a server may take to respond during a copy. It may be busy with a large file that is copied to it.
 */
const COPY_MS = 60_000;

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
    const realSource = join(await realPathOf(dirname(path)), name);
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
  const { to, copied } = await copyNew(path, target, copying, chooseName);
  try {
    await removeCopied(path, copied);
  } catch (error) {
    const { code, message } = explorerError(error);
    throw new ExplorerRefusal(code, `It was copied, but the original could not be removed. ${message}`);
  }
  return to;
}

async function copyInto(
  roots: ExplorerRoots,
  from: string,
  target: Target,
  copying: Copying,
): Promise<string> {
  await refuseUnreachable(from);
  const source = await realPathOf(from);
  const status = await stat(source);
  const name = basename(from);
  if (name === '' || !(status.isDirectory() || status.isFile())) {
    throw new ExplorerRefusal('unknown', 'That item cannot be copied.');
  }
  if (status.isDirectory() && roots.isWithin(source, target.realPath)) {
    throw new ExplorerRefusal('invalid_name', `"${name}" cannot be copied into itself.`);
  }
  const { to } = await copyNew(source, target, copying, () => freeCopyName(target.path, name));
  return to;
}

/**
 * Copies an item under a temporary name and renames it when it is complete. Otherwise, a full disk or a power
 * failure could leave an incomplete copy that looks complete. The name is chosen at the end, because another
 * item may have taken it during the copy.
 */
function copyNew(
  source: string,
  folder: Target,
  { computer, copies }: Copying,
  chooseName: () => Promise<string>,
): Promise<{ readonly to: string; readonly copied: Content }> {
  return copies.run(folder.realPath, async () => {
    const temporary = join(folder.path, unfinishedCopyName(computer));
    const moveInPlace = async () => {
      const to = join(folder.path, await chooseName());
      // While a virus scanner holds the copy, another program may save a file with the same name.
      await moveOver(temporary, to, async () => {
        if (await statusOrNull(to)) throw existsHere(basename(to));
      });
      return to;
    };
    const copying = copyComplete(source, temporary).catch((error: unknown) => {
      throw namingItem(error, source);
    });
    try {
      const copied = await whileReachable(source, whileReachable(folder.path, copying, COPY_MS), COPY_MS);
      const to = await naming(() => whileReachable(folder.path, moveInPlace(), COPY_MS));
      return { to, copied };
    } catch (error) {
      // While the copy waits for a server, it can't be removed yet.
      const removal = copying.catch(() => {}).then(() => removeCopy(temporary));
      if (!(error instanceof ExplorerRefusal && error.code === 'unreachable')) await removal;
      throw error;
    }
  });
}

/** Names the item that may not be read, because the copied folder may contain thousands. */
function namingItem(error: unknown, folder: string): unknown {
  const { path } = Object(error) as NodeJS.ErrnoException;
  if (!path?.startsWith(join(folder, sep)) || explorerError(error).code !== 'permission') return error;
  return new ExplorerRefusal('permission', `Permission denied for "${basename(path)}".`);
}

/** Returns the first free name in a folder: Plan.pdf, Plan copy.pdf, Plan copy 2.pdf and so on. */
async function freeCopyName(folder: string, name: string): Promise<string> {
  if (!(await statusOrNull(join(folder, name)))) return name;
  for (let attempt = 1; attempt <= MAX_COPY_NAMES; attempt++) {
    const candidate = suffixedName(name, attempt === 1 ? ' copy' : ` copy ${attempt}`);
    if (!(await statusOrNull(join(folder, candidate)))) return candidate;
  }
  throw new ExplorerRefusal('exists', 'An item with that name already exists.');
}
