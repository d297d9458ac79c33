import type { Stats } from 'node:fs';
import { chmod, copyFile, cp, lstat, lutimes, mkdir, readdir, rm, rmdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { errorCodeOf } from '../../node/errorCodeOf';
import { inBatches } from '../../shared/inBatches';
import { STATUS_READS } from '../../shell/answering';
import { ExplorerRefusal } from '../files/failures';
import { MAX_WAIT_MS, mayBeIncomplete, QUIET_MS, versionOf } from '../files/fileVersion';
import { isUndecodable } from '../files/names';
import { statusOrNull } from './statusOrNull';

/** Maximum number of times that a file is copied because it has changed during its copy. */
const MAX_ROUNDS = 5;

/** Size in bytes below which several files are copied at the same time. */
const SMALL_BYTES = 1024 * 1024;

/** Status of an item and of everything in it, keyed by the path relative to the item. Folders precede their content. */
export type Content = ReadonlyMap<string, Stats>;
type Items = readonly (readonly [name: string, status: Stats])[];

/**
 * Copies a file or folder with its dates, and returns what was copied. What changes meanwhile is copied again, because
 * colleagues go on working in a large folder on a server. Throws if another program doesn't stop writing.
 */
export async function copyComplete(source: string, copy: string): Promise<Content> {
  let copied: Content = new Map();
  for (let round = 0; ; round += 1) {
    const content = await completeContentOf(source, copied);
    const outdated = differences(copied, content);
    const missing = differences(content, copied);
    const [first] = [...missing, ...outdated];
    if (!first) break;
    if (round === MAX_ROUNDS) throw stillWritten(join(source, first[0]));
    for (const [name] of outdated) await rm(join(copy, name), { recursive: true, force: true });
    const gone = await copyItems(missing, source, copy);
    copied = new Map([...content].filter(([name]) => !gone.has(name)));
  }
  await keepDates(copied, copy);
  return copied;
}

/** Deletes what was copied. Keeps files that have changed since, and throws if there are any. */
export async function removeCopied(source: string, copied: Content): Promise<void> {
  const files = [...copied].filter(([, status]) => !status.isDirectory());
  await inBatches(files, STATUS_READS, async ([name, status]) => {
    const path = join(source, name);
    if (markOf(await statusOrNull(path)) === markOf(status)) await rm(path);
  });
  for (const [name, status] of [...copied].reverse()) {
    if (status.isDirectory()) await rmdir(join(source, name)).catch(ignoreRest);
  }
  if (await statusOrNull(source)) throw new ExplorerRefusal('busy', 'It was changed in the meantime.');
}

/** Ignores that a folder still contains something, or has already been deleted. */
function ignoreRest(error: unknown): void {
  if (!['ENOTEMPTY', 'ENOENT'].includes(errorCodeOf(error) ?? '')) throw error;
}

/** Returns the items of a content that another one lacks or has in another version. */
const differences = (content: Content, other: Content): Items =>
  [...content].filter(([name, status]) => markOf(status) !== markOf(other.get(name)));

const markOf = (status: Stats | null = null): string =>
  status?.isDirectory() ? 'folder' : versionOf(status);

/**
 * Returns the content of an item once other programs have written all of its files. Doesn't wait for files that are
 * still as they were `before`.
 */
async function completeContentOf(path: string, before: Content): Promise<Content> {
  const content = await contentOf(path);
  let incomplete = differences(content, before).filter(
    ([, status]) => status.isFile() && mayBeIncomplete(status),
  );
  for (let waited = 0; incomplete[0]; waited += QUIET_MS) {
    if (waited >= MAX_WAIT_MS) throw stillWritten(join(path, incomplete[0][0]));
    await wait(QUIET_MS);
    const changed = await inBatches(incomplete, STATUS_READS, async ([name, former]) => {
      const status = await statusOrNull(join(path, name));
      if (!status || markOf(status) === markOf(former)) return [];
      content.set(name, status);
      return [[name, status] as const];
    });
    incomplete = changed.flat();
  }
  return content;
}

async function contentOf(path: string): Promise<Map<string, Stats>> {
  // Throws if the item no longer exists.
  await lstat(path);
  const content = new Map<string, Stats>();
  const read = async (name: string) => {
    // Links aren't followed, because they may lead to a server that doesn't respond.
    const status = await statusOrNull(join(path, name));
    if (!status) {
      if (isUndecodable(basename(name))) throw undecodable(basename(name));
      return [];
    }
    content.set(name, status);
    // `readdir` would report folders of OneDrive as links, so only the status tells what is a folder.
    return status.isDirectory() ? (await readdir(join(path, name))).map((child) => join(name, child)) : [];
  };
  for (let names = ['']; names.length > 0; ) names = (await inBatches(names, STATUS_READS, read)).flat();
  return content;
}

const stillWritten = (path: string): ExplorerRefusal =>
  new ExplorerRefusal(
    'busy',
    `Another program is still writing "${basename(path)}". Try again when it is done.`,
  );

const undecodable = (name: string): ExplorerRefusal =>
  new ExplorerRefusal(
    'invalid_name',
    `Dolva can’t read the whole name of "${name}". Rename it in another program, then try again.`,
  );

/** Copies files and folders. Returns the names of the items that no longer exist. */
async function copyItems(items: Items, source: string, copy: string): Promise<ReadonlySet<string>> {
  const gone = new Set<string>();
  const failures: unknown[] = [];
  const copyNext = async ([name, status]: Items[number]) => {
    if (failures.length > 0) return;
    try {
      await copyItem(join(source, name), join(copy, name), status);
    } catch (error) {
      if (errorCodeOf(error) === 'ENOENT' && name !== '') gone.add(name);
      else failures.push(error);
    }
  };
  const isSmall = ([, status]: Items[number]) => !status.isDirectory() && status.size < SMALL_BYTES;
  // A folder must exist before its content, and a hard disk reads large files faster one after another.
  for (const item of items) if (!isSmall(item)) await copyNext(item);
  await inBatches(items.filter(isSmall), STATUS_READS, copyNext);
  // Thrown only now, because the caller then deletes the folder to which the other files were still being copied.
  if (failures.length > 0) throw failures[0];
  return gone;
}

/** Copies a file or link, or creates an empty folder. */
function copyItem(from: string, to: string, status: Stats): Promise<void> {
  if (status.isDirectory()) return mkdir(to, 0o700);
  // `cp` also sets the rights of a copied file, and fails on servers that don't allow that.
  return status.isFile() ? copyFile(from, to) : cp(from, to, { verbatimSymlinks: true });
}

/**
 * Gives a copy the dates of the original, and its folders their rights. Some servers don't allow that, and it isn't
 * worth losing the copy.
 */
async function keepDates(content: Content, copy: string): Promise<void> {
  await inBatches([...content], STATUS_READS, async ([name, status]) => {
    const place = join(copy, name);
    if (status.isDirectory()) await chmod(place, status.mode).catch(() => {});
    await lutimes(place, status.atime, status.mtime).catch(() => {});
  });
}
