import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import { Owner } from '../../../shared/lifecycle';
import { watchTree } from '../../files/treeWatch';
import { isSkippedFolder } from './scanProjectModels';

const QUIET_MS = 2000;

/** Files and folders that may have changed since the last report. */
export interface ChangedModels {
  readonly files: readonly string[];
  /** Folders that may have new models. */
  readonly folders: readonly string[];
  /** Whether the system lost track of the changes, so that any file may have changed. */
  readonly all: boolean;
}

export interface RootsListener {
  isModel(path: string): boolean;
  holdsModel(folder: string): boolean;
  /** Called when there have been no changes for two seconds. */
  changed(changes: ChangedModels): void;
  notWatched(root: string, message: string): void;
}

/** Watches the folders of a project for changes to models. */
export class RootsWatch {
  readonly #owner = new Owner('project folders');
  readonly #listener: RootsListener;
  readonly #files = new Set<string>();
  readonly #folders = new Set<string>();
  #all = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(
    platform: NodeJS.Platform,
    readonly roots: readonly string[],
    listener: RootsListener,
  ) {
    this.#listener = listener;
    for (const root of roots) void this.#watch(platform, root);
    this.#owner.own(() => clearTimeout(this.#timer));
  }

  stop(): void {
    this.#owner.end();
  }

  async #watch(platform: NodeJS.Platform, root: string): Promise<void> {
    try {
      const watch = await watchTree(platform, root, {
        changed: (path) => void this.#changed(root, path),
        lost: () => watch.stop(),
      });
      this.#owner.own(() => watch.stop());
    } catch (error) {
      this.#listener.notWatched(root, reasonOf(error));
    }
  }

  async #changed(root: string, name: string | null): Promise<void> {
    if (name === null) {
      this.#all = true;
      this.#tellLater();
      return;
    }
    const path = join(root, name);
    const names = name.split(/[\\/]/);
    if (names.slice(0, -1).some(isSkippedFolder)) return;
    if (this.#listener.isModel(path)) this.#files.add(path);
    else {
      if (isSkippedFolder(names.at(-1) ?? '')) return;
      const status = await stat(path).catch(() => null);
      if (status?.isDirectory()) this.#folders.add(path);
      else if (status || !this.#listener.holdsModel(path)) return;
    }
    this.#tellLater();
  }

  #tellLater(): void {
    if (this.#owner.ended) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      const changes = { files: [...this.#files], folders: [...this.#folders], all: this.#all };
      this.#files.clear();
      this.#folders.clear();
      this.#all = false;
      this.#listener.changed(changes);
    }, QUIET_MS);
    this.#timer.unref();
  }
}
