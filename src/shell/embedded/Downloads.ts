import { copyFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Notice } from '../../shared/lifecycle';
import type { DownloadNotice } from '../../shared/webViewWire';
import type { BrowserDownload } from '../browser';
import type { ChromiumProcess, Params } from '../chromium/ChromiumProcess';
import type { EmbeddedView } from './EmbeddedView';
import { ignored } from './ignored';

interface Running {
  readonly view: EmbeddedView;
  readonly name: string;
  /** Chosen path, or null if the user has cancelled the download. */
  readonly path: Promise<string | null>;
}

/** Manages downloads. The browser already loads the file while the user chooses where to save it. */
export class Downloads {
  readonly onDownload = new Notice<[BrowserDownload]>();
  readonly #running = new Map<string, Running>();

  constructor(
    private readonly browser: ChromiumProcess,
    private readonly folder: string,
    private readonly askForPath: (view: EmbeddedView, name: string) => Promise<string | null>,
  ) {}

  /** Names of the files that are being downloaded. */
  get names(): readonly string[] {
    return [...this.#running.values()].map(({ name }) => name);
  }

  async prepare(): Promise<void> {
    // Removes unfinished downloads of an earlier run.
    await rm(this.folder, { recursive: true, force: true });
    await this.browser.call('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: this.folder,
      eventsEnabled: true,
    });
  }

  begin({ guid, suggestedFilename, frameId }: Params, view: EmbeddedView): void {
    const id = guid as string;
    const name = suggestedFilename as string;
    let chosen: string | null = null;
    this.onDownload.emit({
      suggestedName: name,
      // A frame may belong to another site than the page.
      startedBy: frameId === view.sessions.target.targetId ? view.progress.document : '',
      saveAs: (path) => {
        chosen = path;
      },
    });
    const path = chosen === null ? this.askForPath(view, name) : Promise.resolve(chosen);
    this.#running.set(id, { view, name, path });
    path.then((answer) => {
      if (answer === null) this.browser.call('Browser.cancelDownload', { guid }).catch(ignored);
    });
  }

  async follow({ guid, state, receivedBytes, totalBytes }: Params): Promise<void> {
    const id = guid as string;
    const download = this.#running.get(id);
    if (!download) return;
    const { view, name, path } = download;
    const tell = (notice: Pick<DownloadNotice, 'state'> & Partial<DownloadNotice>) =>
      view.post('download', { id, name, percent: null, path: null, ...notice });
    if (state === 'inProgress') {
      const percent = totalBytes ? Math.floor((100 * Number(receivedBytes)) / Number(totalBytes)) : null;
      tell({ state: 'running', percent });
      return;
    }
    this.#running.delete(id);
    const loaded = join(this.folder, id);
    const target = await path;
    if (target === null) {
      await rm(loaded, { force: true });
      tell({ state: 'cancelled' });
      return;
    }
    const isSaved =
      state === 'completed' &&
      (await move(loaded, target).then(
        () => true,
        (error: unknown) => {
          console.warn('[browser] a download could not be saved:', error);
          return false;
        },
      ));
    tell(isSaved ? { state: 'saved', path: target } : { state: 'failed' });
  }
}

async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch {
    // Renaming fails if the target is on another disk. That disk may be full, so the file is first copied
    // under a temporary name.
    const part = `${to}.part`;
    try {
      await copyFile(from, part);
      await rename(part, to);
    } finally {
      await rm(part, { force: true });
    }
    await rm(from);
  }
}
