import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, lstat, mkdir, readdir, readFile, readlink, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import { textOr } from '../../../shared/read';
import { moveOver } from '../../files/replaceFile';

/*
 * An add-on is a single file on Windows and a folder on macOS. While Archicad runs, it keeps its add-ons
 * open: on Windows they can then be renamed, but not deleted or overwritten.
 */

const REPLACED = '.replaced-';

/**
 * Copies the new add-on next to the old one before replacing it, so that the old one stays usable if the copy
 * fails.
 */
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

/** Moves an add-on to a path where no file exists yet. */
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

/** Whether both add-ons have the same content, file by file. */
export async function isSameAddOn(one: string, other: string): Promise<boolean> {
  return existsSync(other) && (await digestOf(one)) === (await digestOf(other));
}

export function codeOf(error: unknown): string | null {
  return error instanceof Error && 'code' in error ? textOr(error.code, null) : null;
}

/**
 * Copies an add-on. The relative links inside a macOS bundle are kept as they are, so that they lead to the
 * files of the copy.
 */
export const copyAddOn = (from: string, to: string) =>
  cp(from, to, { recursive: true, verbatimSymlinks: true });

/** Renames an add-on so that Archicad no longer loads it, and returns its new path. */
async function renameAway(path: string): Promise<string> {
  const away = `${path}${REPLACED}${randomUUID()}`;
  await rename(path, away);
  return away;
}

/**
 * Deletes add-ons that were replaced earlier. Files that a running Archicad still has open are deleted at the
 * next attempt.
 */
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
