import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setImmediate as turnOfTheLoop } from 'node:timers/promises';
import type { FileState } from '../../files/fileVersion';
import { replaceFile } from '../../files/replaceFile';
import type { SyncFolder } from './syncFolders';

/**
 * Lists the files of a folder that have been uploaded. It is stored on disk, so that a restart doesn't upload
 * them again.
 */
export interface SyncManifest {
  /** Keyed by the path relative to the folder, with "/" on every platform. */
  readonly files: Map<string, FileState>;
  dirty: boolean;
}

/** Number of entries after which other work of the core gets a turn. A project may have 100,000 files. */
const ENTRIES_AT_ONCE = 500;
const ENTRY = /("(?:[^"\\]|\\.)*"):\{"size":([\d.e+-]+),"mtimeMs":([\d.e+-]+)\}/g;

/** Loads a manifest. If it can't be read, it is treated as empty: at worst, files are uploaded again. */
export async function loadSyncManifest(path: string): Promise<SyncManifest> {
  const files = new Map<string, FileState>();
  const text = await readFile(path, 'utf8').catch(() => '');
  for (const [, name = '""', size, mtimeMs] of text.matchAll(ENTRY)) {
    files.set(JSON.parse(name), { size: Number(size), mtimeMs: Number(mtimeMs) });
    if (files.size % ENTRIES_AT_ONCE === 0) await turnOfTheLoop();
  }
  return { files, dirty: false };
}

export async function saveSyncManifest(
  { manifestPath, area, root }: SyncFolder,
  manifest: SyncManifest,
): Promise<void> {
  if (!manifest.dirty) return;
  manifest.dirty = false;
  const entries: string[] = [];
  for (const [path, { size, mtimeMs }] of manifest.files) {
    entries.push(`${JSON.stringify(path)}:${JSON.stringify({ size, mtimeMs })}`);
    if (entries.length % ENTRIES_AT_ONCE === 0) await turnOfTheLoop();
  }
  const about = JSON.stringify({ version: 1, area, root }).slice(0, -1);
  try {
    await mkdir(dirname(manifestPath), { recursive: true });
    await replaceFile(manifestPath, Buffer.from(`${about},"files":{${entries.join(',')}}}`));
  } catch (error) {
    manifest.dirty = true;
    console.warn('[blob-sync] could not save the manifest:', error);
  }
}

/** Removes entries at or below the given paths whose files were not found. */
export function forgetSyncPaths(
  manifest: SyncManifest,
  places: ReadonlySet<string>,
  found: ReadonlySet<string>,
): void {
  for (const path of manifest.files.keys()) {
    if (found.has(path) || !liesIn(places, path)) continue;
    manifest.files.delete(path);
    manifest.dirty = true;
  }
}

function liesIn(places: ReadonlySet<string>, path: string): boolean {
  if (places.has('')) return true;
  for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1)) {
    if (places.has(path.slice(0, end))) return true;
  }
  return false;
}
