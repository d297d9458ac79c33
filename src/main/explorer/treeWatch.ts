import { existsSync, type FSWatcher, watch } from 'node:fs';
import { lstat, opendir } from 'node:fs/promises';
import { basename, join, parse, sep } from 'node:path';
import { systemCodeOf } from './failures';
import { isIgnoredName } from './names';

export interface TreeListener {
  /** The path relative to the watched folder; null when the system lost track of what changed. */
  changed(path: string | null): void;
  /** The watched folder was moved or deleted. */
  lost(): void;
}

export interface TreeWatch {
  /** Makes sure of one folder that is being looked at, wherever it lies in the tree. */
  cover(path: string): void;
  stop(): void;
}

const RENEW_MS = 10_000;

/**
 * Follows everything below a folder for as long as the folder exists: after a sleep or a break of the network, Windows
 * and macOS end the watch of a folder on a server. Throws when the folder itself can't be watched.
 */
export function watchTree(platform: NodeJS.Platform, folder: string, listener: TreeListener): TreeWatch {
  let isStopped = false;
  let timer: NodeJS.Timeout | undefined;
  const watchNow = () => {
    const watch = watchOnce(platform, folder, {
      changed: listener.changed,
      lost: () => {
        if (watch !== current) return;
        current = null;
        watch.stop();
        void renew();
      },
    });
    return watch;
  };
  const renew = async () => {
    const state = await stateOf(folder);
    if (isStopped) return;
    if (state === 'gone') {
      listener.lost();
      return;
    }
    try {
      if (state === 'there') {
        current = watchNow();
        listener.changed(null);
        return;
      }
    } catch {
      // It has gone again.
    }
    timer = setTimeout(() => void renew(), RENEW_MS);
    timer.unref();
  };
  let current: TreeWatch | null = watchNow();
  return {
    cover: (path) => current?.cover(path),
    stop: () => {
      isStopped = true;
      clearTimeout(timer);
      current?.stop();
    },
  };
}

/** Whether a folder exists. Without its drive or share, nobody can tell. */
export async function stateOf(folder: string): Promise<'there' | 'gone' | 'out of reach'> {
  try {
    await lstat(folder);
    return 'there';
  } catch (error) {
    if (!['ENOENT', 'ENOTDIR'].includes(systemCodeOf(error) ?? '')) return 'out of reach';
    return existsSync(parse(folder).root) ? 'gone' : 'out of reach';
  }
}

function watchOnce(platform: NodeJS.Platform, folder: string, listener: TreeListener): TreeWatch {
  // Only these two systems watch a whole tree by themselves. Elsewhere Node opens a watch for every single
  // file: 100,000 of them hold the process up for seconds and use up what the user may have.
  if (platform !== 'darwin' && platform !== 'win32') return new FolderWatches(folder, listener);
  const watcher = watch(folder, { recursive: true, persistent: false }, (_type, path) =>
    listener.changed(path),
  );
  watcher.on('error', () => listener.lost());
  return { cover: () => {}, stop: () => watcher.close() };
}

/** The system gives each user a limited number of watches, for all programs together. */
const MOST_FOLDERS = 10_000;
const FOLDERS_READ_AT_ONCE = 4;
const READ_AHEAD = 1000;

interface Folder {
  /** Relative to the root, which is the empty text. */
  readonly path: string;
  readonly watcher: FSWatcher;
  readonly children: Map<string, Folder>;
  closed: boolean;
}

/** A watch for each folder of a tree, from the top down, for systems that can't watch a tree as a whole. */
class FolderWatches implements TreeWatch {
  readonly #root: Folder;
  readonly #work = new Set<() => Promise<void>>();
  #working = 0;
  #count = 0;
  #isFull = false;

  constructor(
    readonly folder: string,
    readonly listener: TreeListener,
  ) {
    this.#root = this.#open('');
    this.#later(() => this.#readFolder(this.#root, false));
  }

  cover(path: string): void {
    let folder = this.#root;
    for (const name of path.split(sep)) {
      if (name === '' || isIgnoredName(name)) return;
      const child = folder.children.get(name) ?? this.#add(folder, name, false);
      if (!child) return;
      folder = child;
    }
  }

  stop(): void {
    this.#work.clear();
    this.#close(this.#root);
  }

  #open(path: string): Folder {
    const watcher = watch(join(this.folder, path), { persistent: false });
    const folder: Folder = { path, watcher, children: new Map(), closed: false };
    watcher.on('change', (type, name) => this.#changed(folder, type, name?.toString() ?? null));
    watcher.on('error', () => {
      if (folder === this.#root) this.listener.lost();
    });
    this.#count += 1;
    return folder;
  }

  #close(folder: Folder): void {
    if (folder.closed) return;
    folder.closed = true;
    folder.watcher.close();
    this.#count -= 1;
    for (const child of folder.children.values()) this.#close(child);
  }

  #changed(folder: Folder, type: string, name: string | null): void {
    if (folder.closed) return;
    if (name === null) {
      this.listener.changed(null);
      return;
    }
    // The system tells a folder of its own end under its own name. Its parent's watch tells the rest.
    const place = join(this.folder, folder.path);
    if (name === basename(place) && !existsSync(place)) {
      if (folder === this.#root) this.listener.lost();
      return;
    }
    this.listener.changed(join(folder.path, name));
    if (type !== 'rename' || isIgnoredName(name)) return;
    // A folder that was moved keeps its watches, which would go on telling of its old place.
    const gone = folder.children.get(name);
    if (gone) this.#close(gone);
    folder.children.delete(name);
    this.#later(async () => {
      const status = await lstat(join(place, name));
      if (status.isDirectory() && !folder.closed) this.#addWithinLimit(folder, name, true);
    });
  }

  #add(parent: Folder, name: string, isNew: boolean): Folder | null {
    try {
      const folder = this.#open(join(parent.path, name));
      parent.children.set(name, folder);
      this.#later(() => this.#readFolder(folder, isNew));
      return folder;
    } catch (error) {
      // Any other failure means that the folder went meanwhile, or is closed to this user.
      if (systemCodeOf(error) === 'ENOSPC') this.#tellFull();
      return null;
    }
  }

  /** Watches the folders inside. What lies in a new folder may be older than its watch, so it is told. */
  async #readFolder(folder: Folder, isNew: boolean): Promise<void> {
    const entries = await opendir(join(this.folder, folder.path), { bufferSize: READ_AHEAD });
    for await (const entry of entries) {
      if (folder.closed) return;
      if (isNew) this.listener.changed(join(folder.path, entry.name));
      if (entry.isDirectory() && !isIgnoredName(entry.name)) this.#addWithinLimit(folder, entry.name, isNew);
    }
  }

  #addWithinLimit(parent: Folder, name: string, isNew: boolean): void {
    if (parent.children.has(name)) return;
    if (this.#count < MOST_FOLDERS) this.#add(parent, name, isNew);
    else this.#tellFull();
  }

  #tellFull(): void {
    if (this.#isFull) return;
    this.#isFull = true;
    console.warn(
      `[explorer] ${this.folder} has too many folders to watch them all (${this.#count} are);` +
        ' changes deeper down show once their folder is opened.',
    );
  }

  /** A few at a time and in order, so that the upper folders come first. */
  #later(work: () => Promise<void>): void {
    this.#work.add(work);
    if (this.#working >= FOLDERS_READ_AT_ONCE) return;
    this.#working += 1;
    void this.#workOn();
  }

  async #workOn(): Promise<void> {
    for (const work of this.#work) {
      this.#work.delete(work);
      // What vanished before its turn has been told by the folder above it.
      await work().catch(() => {});
    }
    this.#working -= 1;
  }
}
