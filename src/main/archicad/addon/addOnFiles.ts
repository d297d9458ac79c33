import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, lstat, mkdir, readdir, readFile, readlink, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { textOr } from '../../../shared/read';
import { moveOver } from '../../files/replaceFile';
import { sha256Of } from '../../files/sha256';

/*
 * An add-on is one file on Windows and a folder on macOS. A running Archicad holds its add-ons open: Windows
 * then lets nobody delete or overwrite them, but still rename them.
 */

const REPLACED = '.replaced-';

/** Brings the new add-on beside the old one first, which works on if that fails. */
export async function replaceAddOn(source: string, target: string): Promise<void> {
  const fresh = `${target}.new`;
  await sweepReplaced(target);
  try {
    await copyAddOn(source, fresh);
    const old = existsSync(target) ? await renameAway(target) : null;
    try {
      await moveOver(fresh, target);
    } catch (error) {
      if (old) await rename(old, target);
      throw error;
    }
  } finally {
    await rm(fresh, { recursive: true, force: true }).catch(() => {});
  }
  await sweepReplaced(target);
}

export async function removeAddOn(path: string): Promise<void> {
  if (existsSync(path)) await renameAway(path);
  await sweepReplaced(path);
}

/** Moves it to a place where nothing is yet. */
export async function moveAddOn(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  try {
    await rename(from, to);
  } catch (error) {
    if (codeOf(error) !== 'EXDEV') throw error;
    await copyAddOn(from, to).catch(async (failure: unknown) => {
      await rm(to, { recursive: true, force: true });
      throw failure;
    });
    await removeAddOn(from);
  }
}

/** Whether both hold the same, file by file. */
export async function isSameAddOn(one: string, other: string): Promise<boolean> {
  return existsSync(other) && (await digestOf(one)) === (await digestOf(other));
}

export function codeOf(error: unknown): string | null {
  return error instanceof Error && 'code' in error ? textOr(error.code, null) : null;
}

/** The links inside a bundle lead from one of its parts to another, and must go on doing so in the copy. */
export const copyAddOn = (from: string, to: string) =>
  cp(from, to, { recursive: true, verbatimSymlinks: true });

/** Archicad loads nothing of such a name. */
async function renameAway(path: string): Promise<string> {
  const away = `${path}${REPLACED}${randomUUID()}`;
  await rename(path, away);
  return away;
}

/** What an Archicad still holds open goes the next time. */
async function sweepReplaced(path: string): Promise<void> {
  const folder = dirname(path);
  const names = await readdir(folder).catch(() => []);
  const replaced = names.filter((name) => name.startsWith(basename(path) + REPLACED));
  await Promise.allSettled(replaced.map((name) => rm(join(folder, name), { recursive: true, force: true })));
}

async function digestOf(path: string): Promise<string> {
  const status = await lstat(path);
  if (status.isSymbolicLink()) return `link to ${await readlink(path)}`;
  if (!status.isDirectory()) return sha256Of(await readFile(path));
  const names = (await readdir(path)).sort();
  const lines = await Promise.all(names.map(async (name) => `${name}/${await digestOf(join(path, name))}`));
  return sha256Of(Buffer.from(lines.join('\n')));
}
