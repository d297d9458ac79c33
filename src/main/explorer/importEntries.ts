import { randomUUID } from 'node:crypto';
import { lstat, mkdir, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { realPathOf } from '../../node/realPathOf';
import type { ExplorerImportAnswer, ExplorerImportRequest, ItemFailure } from '../../shared/records/files';
import { suffixedName } from '../../shell/suffixedName';
import { ExplorerRefusal, explorerError } from '../files/failures';
import { moveOver } from '../files/replaceFile';
import { createTaskQueue } from '../taskQueue';
import { copyComplete } from './copyComplete';
import { existsHere, notAFolder } from './createEntry';
import { type ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import { refuseUnreachable, whileReachable } from './reachable';
import { statusOrNull } from './statusOrNull';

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

/**
 * Runs the last step of each copy: choosing a free name and taking it. Two copies that end at the same time
 * would otherwise choose the same name.
 */
const naming = createTaskQueue();

export async function importEntries(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerImportRequest,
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
        : copyInto(roots, resolve(from), target));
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
    const realSource = join(await realPathOf(dirname(path)), name);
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

async function copyInto(roots: ExplorerRoots, from: string, target: Target): Promise<string> {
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
  const copying = copyAs(name, source, target.path);
  return whileReachable(source, whileReachable(target.path, copying, COPY_MS), COPY_MS);
}

/**
 * Copies an item into a folder of its own, and moves the copy out when it is complete. Otherwise, a full disk or a
 * power failure could leave an incomplete copy that looks complete. Returns the path of the copy.
 */
async function copyAs(name: string, source: string, folder: string): Promise<string> {
  const temporary = join(folder, `Being copied ${randomUUID().slice(0, 8)}.tmp`);
  const copy = join(temporary, name);
  const moveOut = async () => {
    const to = join(folder, await freeCopyName(folder, name));
    // While a virus scanner holds the copy, another program may save a file with the same name.
    await moveOver(copy, to, async () => {
      if (await statusOrNull(to)) throw existsHere(basename(to));
    });
    return to;
  };
  await mkdir(temporary);
  try {
    await copyComplete(source, copy);
    return await naming(() => whileReachable(folder, moveOut(), COPY_MS));
  } catch (error) {
    throw namingItem(error, source);
  } finally {
    await rm(temporary, { recursive: true, force: true }).catch(() => {});
  }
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
