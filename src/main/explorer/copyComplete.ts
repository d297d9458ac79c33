import type { Stats } from 'node:fs';
import { chmod, copyFile, cp, lstat, lutimes, mkdir, readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { errorCodeOf } from '../../node/errorCodeOf';
import { inBatches } from '../../shared/inBatches';
import { STATUS_READS } from '../../shell/answering';
import { ExplorerRefusal } from '../files/failures';
import { completeStatus, versionOf } from '../files/fileVersion';
import { statusOrNull } from './statusOrNull';

/** Maximum number of times that a file is copied because it has changed during its copy. */
const MAX_ROUNDS = 5;

/** Status of an item and of everything in it, keyed by the path relative to the item. Folders precede their content. */
type Content = ReadonlyMap<string, Stats>;

/**
 * Copies a file or folder with its dates. What changes meanwhile is copied again, because colleagues go on working
 * in a large folder on a server. Throws if another program doesn't stop writing.
 */
export async function copyComplete(source: string, copy: string): Promise<void> {
  let copied: Content = new Map();
  for (let round = 0; ; round += 1) {
    const content = await completeContentOf(source, copied);
    const outdated = differences(copied, content);
    const missing = differences(content, copied);
    const [first] = [...missing, ...outdated];
    if (!first) break;
    if (round === MAX_ROUNDS) throw stillWritten(join(source, first[0]));
    for (const [name] of outdated) await rm(join(copy, name), { recursive: true, force: true });
    const gone = new Set<string>();
    for (const [name, status] of missing) {
      await copyItem(join(source, name), join(copy, name), status).catch((error: unknown) => {
        if (errorCodeOf(error) !== 'ENOENT' || name === '') throw error;
        gone.add(name);
      });
    }
    copied = new Map([...content].filter(([name]) => !gone.has(name)));
  }
  await keepDates(copied, copy);
}

/** Returns the items of a content that another one lacks or has in another version. */
const differences = (content: Content, other: Content): readonly (readonly [name: string, status: Stats])[] =>
  [...content].filter(([name, status]) => markOf(status) !== markOf(other.get(name)));

const markOf = (status: Stats | undefined): string =>
  status?.isDirectory() ? 'folder' : versionOf(status ?? null);

/**
 * Returns the content of an item once other programs have written all of its files. Doesn't wait again for files that
 * are still as they were `before`.
 */
async function completeContentOf(path: string, before: Content): Promise<Content> {
  // Throws if the item no longer exists.
  await lstat(path);
  const content = new Map<string, Stats>();
  const read = async (name: string) => {
    const status = await completeStatusOf(join(path, name), before.get(name));
    if (!status) return [];
    content.set(name, status);
    // `readdir` would report folders of OneDrive as links, so only the status tells what is a folder.
    return status.isDirectory() ? (await readdir(join(path, name))).map((child) => join(name, child)) : [];
  };
  for (let names = ['']; names.length > 0; ) names = (await inBatches(names, STATUS_READS, read)).flat();
  return content;
}

async function completeStatusOf(path: string, before: Stats | undefined): Promise<Stats | null> {
  const status = await statusOrNull(path);
  // Links aren't followed, because they may lead to a server that doesn't respond.
  if (!status?.isFile() || markOf(status) === markOf(before)) return status;
  const complete = await completeStatus(path);
  if (complete === 'busy') throw stillWritten(path);
  return complete ?? statusOrNull(path);
}

const stillWritten = (path: string): ExplorerRefusal =>
  new ExplorerRefusal(
    'busy',
    `Another program is still writing "${basename(path)}". Try again when it is done.`,
  );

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
