import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setImmediate as turnOfTheLoop } from 'node:timers/promises';
import { replaceFile } from '../../files/replaceFile';
import type { SyncFolder } from './syncFolders';

/** By which a file counts as the one that was uploaded. */
export interface FileStamp {
  readonly size: number;
  readonly mtimeMs: number;
}

/** What the service has of a folder, kept on the disk so that a restart uploads nothing again. */
export interface SyncManifest {
  /** By the paths below the folder, with "/" on every system. */
  readonly files: Map<string, FileStamp>;
  dirty: boolean;
}

/** After so many entries the core does its other work first: a project may have 100,000 files. */
const ENTRIES_AT_ONCE = 500;
const ENTRY = /("(?:[^"\\]|\\.)*"):\{"size":([\d.e+-]+),"mtimeMs":([\d.e+-]+)\}/g;

/** A manifest that can't be read is empty: at worst, files are uploaded once more. */
export async function loadSyncManifest(path: string): Promise<SyncManifest> {
  const files = new Map<string, FileStamp>();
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

/** Forgets what lies at or below one of the places and was not found there. */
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
