import { type FSWatcher, watch } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { Burst } from '../Burst';

const QUIET_MS = 200;
const LATEST_MS = 1000;

/**
 * Reports changes to single files, such as open documents outside of the project folder. Their folders are
 * watched, because most programs save a file by replacing it.
 */
export class FileWatches {
  /** Watches, keyed by folder. */
  readonly #watchers = new Map<string, FSWatcher>();
  #files: readonly string[] = [];
  readonly #changed = new Set<string>();
  readonly #burst = new Burst(QUIET_MS, LATEST_MS, () => {
    const files = [...this.#changed];
    this.#changed.clear();
    this.onChange(files);
  });

  constructor(
    private readonly onChange: (files: readonly string[]) => void,
    /** Returns a path in the form that is used for comparisons. */
    private readonly fold: (path: string) => string,
  ) {}

  /** Replaces the list of watched files. */
  follow(files: readonly string[]): void {
    this.#files = files;
    const folders = new Set(files.map((file) => dirname(file)));
    for (const [folder, watcher] of this.#watchers) {
      if (folders.has(folder)) continue;
      watcher.close();
      this.#watchers.delete(folder);
    }
    for (const folder of folders) if (!this.#watchers.has(folder)) this.#open(folder);
  }

  stop(): void {
    this.follow([]);
    this.#burst.stop();
  }

  #open(folder: string): void {
    try {
      const watcher = watch(folder, { persistent: false }, (_type, name) => this.#note(folder, name));
      watcher.on('error', () => this.#note(folder, null));
      this.#watchers.set(folder, watcher);
    } catch {
      // The folder doesn't exist or can't be watched. Its files are still read when their tab is opened.
    }
  }

  /** Notes a changed entry of a folder. Without a name, or if the folder itself is gone, any file may differ. */
  #note(folder: string, name: string | null): void {
    const isWhole = name === null || name === basename(folder);
    const changed = this.#files.filter((file) =>
      isWhole ? dirname(file) === folder : this.fold(file) === this.fold(join(folder, name)),
    );
    if (changed.length === 0) return;
    for (const file of changed) this.#changed.add(file);
    this.#burst.note();
  }
}
