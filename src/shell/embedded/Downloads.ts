import { randomUUID } from 'node:crypto';
import { copyFile, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Protocol } from 'devtools-protocol';
import { Notice } from '../../shared/lifecycle';
import type { DownloadNotice } from '../../shared/webViewWire';
import type { BrowserDownload } from '../browser';
import type { ChromiumProcess } from '../chromium/ChromiumProcess';
import { kindAt } from '../kindAt';
import { suffixedName } from '../suffixedName';
import type { EmbeddedView } from './EmbeddedView';
import { ignored } from './ignored';

interface Destination {
  readonly path: string;
  /** Whether to replace a file that exists at this path when the download is complete. */
  readonly replaces: boolean;
}

interface Running {
  readonly id: string;
  readonly name: string;
  readonly view: EmbeddedView;
  /** Time of the last click, key press or typed address in the web page before the download began. */
  readonly usedAt: number;
  percent: number | null;
  isLoaded: boolean;
  /** Null until the user has chosen where to save the file. */
  destination: Destination | null;
  /** Resolves when the user has chosen or cancelled. */
  chosen: Promise<void>;
}

/** Manages downloads. The browser already loads the file while the user chooses where to save it. */
export class Downloads {
  readonly onDownload = new Notice<[BrowserDownload]>();
  readonly #running = new Map<string, Running>();
  /** Last save dialog of each page of the app, after which the next one may open. */
  readonly #dialogs = new WeakMap<EmbeddedView['host'], Promise<void>>();
  /** Times at which the user has cancelled a download of a web page. */
  readonly #cancelledAt = new WeakMap<EmbeddedView, number>();

  constructor(
    private readonly browser: ChromiumProcess,
    private readonly folder: string,
    private readonly askForPath: (view: EmbeddedView, name: string) => Promise<string | null>,
  ) {
    browser.onGone.on(() => {
      for (const download of this.#running.values()) this.#tell(download, 'failed');
      this.#running.clear();
    });
  }

  /** Names of the files that are being downloaded. */
  get names(): readonly string[] {
    return [...this.#running.values()].map(({ name }) => name);
  }

  async prepare(): Promise<void> {
    // Removes unfinished downloads of an earlier run.
    await rm(this.folder, { recursive: true, force: true });
    await this.browser.send('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: this.folder,
      eventsEnabled: true,
    });
  }

  begin(
    { guid: id, suggestedFilename: name, frameId }: Protocol.Browser.DownloadWillBeginEvent,
    view: EmbeddedView,
  ): void {
    const download: Running = {
      id,
      name,
      view,
      usedAt: view.usedAt,
      percent: null,
      isLoaded: false,
      destination: null,
      chosen: Promise.resolve(),
    };
    this.#running.set(id, download);
    this.onDownload.emit({
      suggestedName: name,
      // A frame may belong to another site than the page.
      startedBy: frameId === view.sessions.target.targetId ? view.progress.document : '',
      saveAs: (path) => {
        download.destination = { path, replaces: true };
      },
    });
    if (!download.destination) download.chosen = this.#choose(download);
  }

  async follow(progress: Protocol.Browser.DownloadProgressEvent): Promise<void> {
    const { guid, state, receivedBytes, totalBytes } = progress;
    const download = this.#running.get(guid);
    if (!download) return;
    if (state === 'inProgress') {
      download.percent = totalBytes ? Math.floor((100 * receivedBytes) / totalBytes) : null;
      this.#tell(download, 'running');
      return;
    }
    download.isLoaded = true;
    await download.chosen;
    const loaded = join(this.folder, download.id);
    const { destination } = download;
    if (destination === null) await rm(loaded, { force: true });
    else if (state === 'completed') await this.#save(download, loaded, destination);
    else this.#tell(download, 'failed');
    this.#running.delete(download.id);
  }

  async #save(download: Running, loaded: string, { path, replaces }: Destination): Promise<void> {
    // Another program may have saved a file here since the user has chosen the path.
    const target = replaces || (await kindAt(path)) === null ? path : await this.#freePath(path);
    try {
      await move(loaded, target);
      this.#tell(download, 'saved', target);
    } catch (error) {
      console.warn('[browser] a download could not be saved:', error);
      this.#tell(download, 'failed');
    }
  }

  /**
   * Asks the user where to save a download, one after the other. After "Cancel", the web page can't ask again
   * until the user has clicked in it.
   */
  #choose(download: Running): Promise<void> {
    const { view, name, id } = download;
    const choose = async () => {
      const isUnwanted = (this.#cancelledAt.get(view) ?? Number.NEGATIVE_INFINITY) >= download.usedAt;
      const path = isUnwanted ? null : await this.askForPath(view, name).catch(() => null);
      if (path !== null) {
        const isTaken = this.#isTaken(path);
        download.destination = {
          path: isTaken ? await this.#freePath(path) : path,
          replaces: !isTaken && (await kindAt(path)) !== null,
        };
        // The browser may have ended meanwhile.
        if (!this.#running.has(id)) this.#tell(download, 'failed');
        else if (!download.isLoaded) this.#tell(download, 'running');
        return;
      }
      if (!isUnwanted) this.#cancelledAt.set(view, Date.now());
      this.browser.send('Browser.cancelDownload', { guid: id }).catch(ignored);
    };
    const chosen = (this.#dialogs.get(view.host) ?? Promise.resolve()).then(choose);
    this.#dialogs.set(view.host, chosen);
    return chosen;
  }

  /** Whether another download will be saved at this path. Some disks don't distinguish upper and lower case. */
  #isTaken(path: string): boolean {
    const key = path.toLowerCase();
    return [...this.#running.values()].some(({ destination }) => destination?.path.toLowerCase() === key);
  }

  /** Returns the path with the lowest number after its name that is still free, such as "plan (2).pdf". */
  async #freePath(path: string): Promise<string> {
    for (let number = 2; ; number += 1) {
      const candidate = join(dirname(path), suffixedName(basename(path), ` (${number})`));
      if ((await kindAt(candidate)) === null && !this.#isTaken(candidate)) return candidate;
    }
  }

  /** Shows the state of a download in the app. The tab with its web page may be closed by now. */
  #tell(
    { id, name, percent, destination, view }: Running,
    state: DownloadNotice['state'],
    path?: string,
  ): void {
    if (destination === null || view.host.destroyed) return;
    view.host.push('BROWSER_DOWNLOAD', { id, name, state, percent, path: path ?? null });
  }
}

async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch {
    // Renaming fails if the target is on another disk. That disk may be full, so the file is first copied
    // under a temporary name. It isn't derived from the target's, which may have the maximum length.
    const part = join(dirname(to), `${randomUUID()}.part`);
    try {
      await copyFile(from, part);
      await rename(part, to);
    } finally {
      await rm(part, { force: true });
    }
    await rm(from);
  }
}
