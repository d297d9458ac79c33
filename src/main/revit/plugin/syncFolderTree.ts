import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, rmdir } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import { compareText } from '../../../shared/compareText';
import { placeIn } from '../../files/paths';
import { replaceFile } from '../../files/replaceFile';
import { readManifest, writeManifest } from '../../files/skillsManifest';

const SKIPPED = /^(?:__pycache__|\.venv|venv|node_modules|\.DS_Store)$|\.pyc$/;
const BACKUPS = '.backup';
const KEPT_BACKUPS = 3;

export interface FolderSyncResult {
  readonly added: number;
  readonly updated: number;
  readonly removed: number;
  readonly unchanged: number;
  readonly backedUp: number;
  readonly failed: number;
}

/**
 * Makes the files of one folder match those of another. A manifest in the target lists the files that were
 * installed: others are left alone. Files that the user has changed are backed up before they are replaced or
 * deleted.
 */
export async function syncFolderTree(source: string, target: string): Promise<FolderSyncResult> {
  const counts = { added: 0, updated: 0, removed: 0, unchanged: 0, backedUp: 0, failed: 0 };
  if (resolve(source) === resolve(target)) return counts;
  await mkdir(target, { recursive: true });
  const paths = await filesIn(source);
  const before = readManifest(target).files;
  const after = new Map<string, string>();
  const backup = join(target, BACKUPS, new Date().toISOString().replace(/[:.]/g, '-'));

  /** Backs up a file that the user has changed. Must be called before it is replaced or deleted. */
  const saveChanged = async (path: string, present: Content): Promise<void> => {
    if (present.sha256 === before.get(path)) return;
    await write(placeIn(backup, path), present.bytes);
    counts.backedUp += 1;
  };
  const attempt = async (path: string, work: string, task: () => Promise<void>): Promise<void> => {
    try {
      await task();
    } catch (error) {
      counts.failed += 1;
      const known = before.get(path);
      if (known === undefined) after.delete(path);
      else after.set(path, known);
      console.error(`[skills] could not ${work} ${path}:`, error);
    }
  };

  for (const path of paths) {
    await attempt(path, 'sync', async () => {
      const wanted = await contentOf(placeIn(source, path));
      if (!wanted) return;
      after.set(path, wanted.sha256);
      const place = placeIn(target, path);
      const present = await contentOf(place);
      if (present?.sha256 === wanted.sha256) {
        counts.unchanged += 1;
        return;
      }
      if (present) await saveChanged(path, present);
      await write(place, wanted.bytes);
      counts[present ? 'updated' : 'added'] += 1;
    });
  }

  // On disks that ignore case, a file renamed only in case replaces the old one, which must then not be
  // deleted.
  const wanted = new Set(paths.map((path) => path.toLowerCase()));
  for (const path of before.keys()) {
    if (wanted.has(path.toLowerCase())) continue;
    await attempt(path, 'remove', async () => {
      const present = await contentOf(placeIn(target, path));
      if (!present) return;
      await saveChanged(path, present);
      await rm(placeIn(target, path));
      await removeEmptyParents(target, path);
      counts.removed += 1;
    });
  }

  if (listed(after) !== listed(before)) await writeManifest(target, { files: after, scriptsVersion: null });
  if (existsSync(backup)) await pruneBackups(join(target, BACKUPS));
  return counts;
}

interface Content {
  readonly bytes: Buffer;
  readonly sha256: string;
}

/** Returns null if there is no such file. */
async function contentOf(path: string): Promise<Content | null> {
  try {
    const bytes = await readFile(path);
    return { bytes, sha256: sha256Of(bytes) };
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

/** Returns the sorted paths of all files, with "/" between their parts. */
async function filesIn(folder: string, prefix = ''): Promise<readonly string[]> {
  const entries = await readdir(join(folder, prefix), { withFileTypes: true });
  const found = await Promise.all(
    entries
      .filter(({ name }) => !SKIPPED.test(name))
      .map((entry) => {
        const path = prefix + entry.name;
        if (entry.isDirectory()) return filesIn(folder, `${path}/`);
        return entry.isFile() ? [path] : [];
      }),
  );
  return found.flat().sort(compareText);
}

async function write(path: string, bytes: Buffer): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, bytes);
}

async function removeEmptyParents(target: string, path: string): Promise<void> {
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
    const isGone = await rmdir(placeIn(target, folder)).then(
      () => true,
      () => false,
    );
    if (!isGone) return;
  }
}

async function pruneBackups(folder: string): Promise<void> {
  const names = (await readdir(folder).catch(() => [])).sort(compareText);
  for (const name of names.slice(0, -KEPT_BACKUPS)) {
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {});
  }
}

const listed = (files: ReadonlyMap<string, string>) =>
  JSON.stringify([...files].sort(([a], [b]) => compareText(a, b)));
