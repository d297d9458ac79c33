import { type FSWatcher, watch } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { realPathOf } from '../../node/realPathOf';
import { answersWithin } from '../../shell/answering';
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
    // A folder may have been deleted and created again.
    void this.follow(this.#files);
    this.onChange(files);
  });

  constructor(
    private readonly onChange: (files: readonly string[]) => void,
    /** Returns a path in the form that is used for comparisons. */
    private readonly fold: (path: string) => string,
  ) {}

  /**
   * Replaces the list of watched files. Resolves when all of their folders that can be reached are watched.
   */
  async follow(files: readonly string[]): Promise<void> {
    this.#files = files;
    const folders = new Set(files.map((file) => dirname(file)));
    for (const folder of this.#watchers.keys()) if (!folders.has(folder)) this.#close(folder);
    await Promise.all(Array.from(folders, (folder) => this.#open(folder)));
  }

  stop(): void {
    void this.follow([]);
    this.#burst.stop();
  }

  async #open(folder: string): Promise<void> {
    if (this.#watchers.has(folder)) return;
    // Watching a folder on a server that is out of reach would block the whole app.
    if (!(await answersWithin(folder))) return;
    // Some versions of Node end the process when a file changes in a folder whose path has short names of Windows.
    const place = await realPathOf(folder).catch(() => folder);
    const isWanted = this.#files.some((file) => dirname(file) === folder);
    if (!isWanted || this.#watchers.has(folder)) return;
    try {
      const watcher = watch(place, { persistent: false }, (_type, name) =>
        this.#note(folder, name === basename(place) ? null : name),
      );
      watcher.on('error', () => this.#note(folder, null));
      this.#watchers.set(folder, watcher);
    } catch {
      // The folder doesn't exist or can't be watched. Its files are still read when their tab is opened.
    }
  }

  #close(folder: string): void {
    this.#watchers.get(folder)?.close();
    this.#watchers.delete(folder);
  }

  /** Notes a changed entry of a folder. The name is null if any file may differ, or the folder itself is gone. */
  #note(folder: string, name: string | null): void {
    const changed = this.#files.filter((file) =>
      name === null ? dirname(file) === folder : this.fold(file) === this.fold(join(folder, name)),
    );
    if (name === null) this.#close(folder);
    if (changed.length === 0) return;
    for (const file of changed) this.#changed.add(file);
    this.#burst.note();
  }
}
