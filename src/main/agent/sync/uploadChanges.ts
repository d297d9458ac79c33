import { stat } from 'node:fs/promises';
import { realPathOf } from '../../../node/realPathOf';
import type { TaskQueue } from '../../taskQueue';
import { type ChangedFile, scanSyncTree } from './scanSyncTree';
import type { SyncFolder } from './syncFolders';
import { type SyncManifest, saveSyncManifest } from './syncManifest';
import type { TryOptions } from './tries';
import type { UploadService } from './uploadService';
import { uploadSyncFile } from './uploadSyncFile';

export interface UploadNeeds {
  readonly service: UploadService;
  /** Limits the number of simultaneous uploads. */
  readonly uploads: TaskQueue;
  readonly tries: TryOptions;
}

export interface Unfinished {
  readonly paths: readonly string[];
  /** Whether the next attempt needs a new access token. */
  readonly needsToken: boolean;
}

const FILES_PER_REQUEST = 500;
/**
 * Minimum time in ms between two saves. The manifest is always written as a whole, which would take longer
 * than the uploads if it was saved after each request.
 */
const SAVE_PAUSE_MS = 10_000;

/** Uploads what has changed at the given paths, and returns the files that could not be uploaded. */
export async function uploadChanges(
  folder: SyncFolder,
  chatId: string,
  places: ReadonlySet<string>,
  manifest: SyncManifest,
  { service, uploads, tries }: UploadNeeds,
): Promise<Unfinished> {
  const root = await realPathOf(folder.root).catch(() => null);
  const isThere = root !== null && (await stat(root)).isDirectory();
  if (!isThere || !service.takes(chatId)) return { paths: [], needsToken: false };
  const changed = await scanSyncTree(root, manifest, places);
  const unfinished: string[] = [];
  let needsToken = false;
  let savedAt = Date.now();

  const upload = async ({ path, size, mtimeMs }: ChangedFile, url: string) => {
    if (tries.signal.aborted) return;
    const outcome = await uploadSyncFile(root, path, url, tries);
    if (outcome === 'failed') unfinished.push(path);
    if (outcome !== 'uploaded') return;
    manifest.files.set(path, { size, mtimeMs });
    manifest.dirty = true;
  };

  for (let start = 0; start < changed.length && !tries.signal.aborted; start += FILES_PER_REQUEST) {
    const files = changed.slice(start, start + FILES_PER_REQUEST);
    const urls = await service.requestUrls({ chatId, area: folder.area, files }, tries);
    if (urls === 'rejected') continue;
    if (urls === 'failed' || urls === 'needs token') {
      for (const { path } of changed.slice(start)) unfinished.push(path);
      needsToken = urls === 'needs token';
      break;
    }
    const uploading = files.map(async (file) => {
      const url = urls.get(file.path);
      if (url !== undefined) await uploads(() => upload(file, url));
    });
    await Promise.all(uploading);
    if (Date.now() > savedAt + SAVE_PAUSE_MS) {
      await saveSyncManifest(folder, manifest);
      savedAt = Date.now();
    }
  }
  await saveSyncManifest(folder, manifest);
  return { paths: unfinished, needsToken };
}
