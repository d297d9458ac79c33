import { sep } from 'node:path';
import { Burst } from '../../Burst';
import { realTarget } from '../../files/realTarget';
import { type TreeWatch, watchTree } from '../../files/treeWatch';
import { createTaskQueue } from '../../taskQueue';
import { isNeverSynced } from './scanSyncTree';
import type { SyncFolder } from './syncFolders';
import { loadSyncManifest, type SyncManifest } from './syncManifest';
import type { SyncTimes } from './syncTimes';
import { type Unfinished, type UploadNeeds, uploadChanges } from './uploadChanges';

export interface SyncTreeNeeds extends UploadNeeds {
  readonly platform: NodeJS.Platform;
  readonly times: SyncTimes;
}

const MAX_EVENTS = 5000;
/** Path that stands for the whole folder. */
const WHOLE = '';

/** Uploads the files of a folder and their changes while a chat works with the folder. */
export class SyncTree {
  /**
   * Ids of the chats that track the folder. Uploads are made on behalf of the last one, which began tracking
   * most recently.
   */
  readonly #chats = new Set<string>();
  /** Paths that may have changed. */
  #places = new Set<string>();
  #events = 0;
  #watcher: TreeWatch | null = null;
  #manifest: Promise<SyncManifest> | undefined;
  /** Time in ms before unfinished uploads are retried. */
  #pauseMs: number;
  #resumeTimer: NodeJS.Timeout | undefined;
  readonly #burst: Burst;
  readonly #inTurn = createTaskQueue();

  constructor(
    readonly folder: SyncFolder,
    readonly needs: SyncTreeNeeds,
  ) {
    const { quiet, latest, resume } = needs.times;
    this.#pauseMs = resume;
    this.#burst = new Burst(quiet, latest, () => void this.#inTurn(() => this.#sync()));
  }

  get isTracked(): boolean {
    return this.#chats.size > 0;
  }

  track(chatId: string): void {
    this.#chats.delete(chatId);
    this.#chats.add(chatId);
    if (this.#watcher) return;
    void this.#watch();
    this.scanAll();
  }

  /** Stops tracking the folder for a chat. After the last chat, remaining changes are uploaded once more. */
  async untrack(chatId: string): Promise<void> {
    this.#chats.delete(chatId);
    if (this.isTracked) return;
    this.#close();
    this.#places.add(WHOLE);
    await this.#inTurn(() => this.#sync(chatId));
  }

  scanAll(): void {
    this.#places.add(WHOLE);
    this.#burst.note();
  }

  /** Retries files that could not be uploaded. */
  resume(): void {
    if (this.#places.size > 0) this.#burst.note();
  }

  stop(): void {
    this.#chats.clear();
    this.#places.clear();
    this.#close();
  }

  #close(): void {
    this.#watcher?.stop();
    this.#watcher = null;
    this.#burst.stop();
    clearTimeout(this.#resumeTimer);
  }

  async #watch(): Promise<void> {
    try {
      const root = await realTarget(this.folder.root);
      const watcher = await watchTree(this.needs.platform, root, {
        changed: (path) => this.#noteSyncEvent(path),
        lost: () => {
          console.warn('[blob-sync] stopped watching a folder:', this.folder.root);
          watcher.stop();
          if (this.#watcher === watcher) this.#watcher = null;
        },
      });
      if (this.#watcher || !this.isTracked) watcher.stop();
      else this.#watcher = watcher;
    } catch (error) {
      console.warn('[blob-sync] could not watch a folder:', error);
    }
  }

  #noteSyncEvent(path: string | null): void {
    const names = path?.split(sep) ?? [];
    if (isNeverSynced(names.at(-1) ?? '')) return;
    this.#events += 1;
    if (this.#events > MAX_EVENTS) this.#places.clear();
    this.#places.add(this.#events > MAX_EVENTS ? WHOLE : names.join('/'));
    this.#burst.note();
  }

  async #sync(chatId = [...this.#chats].at(-1)): Promise<void> {
    if (chatId === undefined || this.#places.size === 0) return;
    const places = this.#places;
    this.#places = new Set();
    this.#events = 0;
    try {
      this.#manifest ??= loadSyncManifest(this.folder.manifestPath);
      this.#keep(await uploadChanges(this.folder, chatId, places, await this.#manifest, this.needs));
    } catch (error) {
      console.warn(`[blob-sync] ${this.folder.area} folder sync failed:`, error);
    }
  }

  #keep({ paths, needsToken }: Unfinished): void {
    if (!this.isTracked) return;
    for (const path of paths) this.#places.add(path);
    const { resume, longestResume } = this.needs.times;
    if (paths.length === 0) this.#pauseMs = resume;
    if (paths.length === 0 || needsToken) return;
    clearTimeout(this.#resumeTimer);
    this.#resumeTimer = setTimeout(() => this.resume(), this.#pauseMs).unref();
    this.#pauseMs = Math.min(2 * this.#pauseMs, longestResume);
  }
}
