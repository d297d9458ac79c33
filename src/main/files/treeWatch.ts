import { type FSWatcher, watch } from 'node:fs';
import { lstat, opendir, stat } from 'node:fs/promises';
import { basename, join, parse, sep } from 'node:path';
import { errorCodeOf } from '../../node/errorCodeOf';
import { realPathOf } from '../../node/realPathOf';
import { answersWithin, remoteFolderOf } from '../../shell/answering';
import { kindAt } from '../../shell/kindAt';
import { isIgnoredName } from './names';

export interface TreeListener {
  /**
   * Called with the changed path, relative to the watched folder. Null if the system can't tell what has
   * changed.
   */
  changed(path: string | null): void;
  /** Called when the watched folder has been moved or deleted. */
  lost(): void;
}

export interface TreeWatch {
  /**
   * Makes sure that a folder is watched, wherever it is in the tree. Call it for folders that the user looks
   * at. An empty path stands for the watched folder itself, which may have been replaced by another one.
   */
  cover(path: string): Promise<void>;
  stop(): void;
}

const RENEW_MS = 10_000;

/**
 * Watches everything below a folder as long as the folder exists. Windows and macOS stop watching a folder on
 * a server after sleep or a network failure, so the watch is renewed. Rejects if the folder can't be watched.
 */
export async function watchTree(
  platform: NodeJS.Platform,
  folder: string,
  listener: TreeListener,
): Promise<TreeWatch> {
  let isStopped = false;
  let timer: NodeJS.Timeout | undefined;
  let identity: string | null = null;
  let current: FolderWatch | null = null;
  /** Watches the folder that is at the path now, and stops watching the one that was there before. */
  const watchNow = async () => {
    // Node starts to watch synchronously, so an unresponsive server would block the whole app.
    if (!(await answersWithin(folder))) throw new Error(`The drive or server of ${folder} doesn’t answer.`);
    const found = await identityOf(folder);
    // Some versions of Node end the process when a file changes in a folder whose path has short names of Windows.
    const place = await realPathOf(folder).catch(() => folder);
    if (isStopped) return;
    const watch = watchOnce(platform, place, {
      changed: listener.changed,
      lost: () => {
        if (watch !== current) return;
        current = null;
        watch.stop();
        void renew();
      },
      isReplaced: async () => (await identityOf(folder)) !== found,
    });
    current?.stop();
    current = watch;
    identity = found;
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
        await watchNow();
        if (!isStopped) listener.changed(null);
        return;
      }
    } catch {
      // The folder has disappeared again.
    }
    timer = setTimeout(() => void renew(), RENEW_MS);
    timer.unref();
  };
  await watchNow();
  return {
    cover: async (path) => {
      // Some systems don't report that another folder has taken the place of the watched one. If there is none
      // any more, the current watch reports it.
      if (path === '' && current && (await identityOf(folder)) !== identity) await watchNow().catch(() => {});
      current?.cover(path);
    },
    stop: () => {
      isStopped = true;
      clearTimeout(timer);
      current?.stop();
    },
  };
}

/**
 * Returns a text that identifies a folder independently of its path, or null if it doesn't exist. Renaming can
 * put another folder in its place, for example when a backup is restored.
 */
async function identityOf(folder: string): Promise<string | null> {
  const status = await stat(folder, { bigint: true }).catch(() => null);
  return status && `${status.dev} ${status.ino}`;
}

/** Returns whether a folder exists. Without its drive or network share, this can't be determined. */
export async function stateOf(folder: string): Promise<'there' | 'gone' | 'out of reach'> {
  if (!(await answersWithin(folder))) return 'out of reach';
  try {
    await lstat(folder);
    return 'there';
  } catch (error) {
    if (!['ENOENT', 'ENOTDIR'].includes(errorCodeOf(error) ?? '')) return 'out of reach';
    return (await kindAt(parse(folder).root)) === null ? 'out of reach' : 'gone';
  }
}

/** Watch of the folder that is at a path now. It ends with this folder. */
interface FolderWatch {
  cover(path: string): void;
  stop(): void;
}

interface FolderListener extends TreeListener {
  /** Whether the watched folder is no longer at its path. */
  isReplaced(): Promise<boolean>;
}

function watchOnce(platform: NodeJS.Platform, folder: string, listener: FolderListener): FolderWatch {
  // Only macOS and Windows can watch a whole tree. Elsewhere, Node opens a watch for each file: 100,000 of
  // them block the process for seconds and exceed the user's limit.
  if (platform !== 'darwin' && platform !== 'win32') return new FolderWatches(folder, listener);
  const watcher = watch(folder, { recursive: true, persistent: false }, (_type, path) =>
    listener.changed(path),
  );
  watcher.on('error', () => listener.lost());
  return { cover: () => {}, stop: () => watcher.close() };
}

/**
 * Maximum number of watched folders. The system limits the number of watches per user, for all programs
 * together.
 */
const MAX_FOLDERS = 10_000;
const FOLDERS_READ_AT_ONCE = 4;
const READ_AHEAD = 1000;

interface Folder {
  /** Path relative to the root. The root itself has an empty path. */
  readonly path: string;
  readonly watcher: FSWatcher;
  readonly children: Map<string, Folder>;
  closed: boolean;
}

/** Watches each folder of a tree separately, from the top down, for systems that can't watch a whole tree. */
class FolderWatches implements FolderWatch {
  readonly #root: Folder;
  readonly #work = new Set<() => Promise<void>>();
  #working = 0;
  #count = 0;
  #isFull = false;
  readonly #isRemote: boolean;

  constructor(
    readonly folder: string,
    readonly listener: FolderListener,
  ) {
    this.#isRemote = remoteFolderOf(folder) !== null;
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
    watcher.on('change', (type, name) => void this.#changed(folder, type, name?.toString() ?? null));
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

  async #changed(folder: Folder, type: string, name: string | null): Promise<void> {
    if (folder.closed) return;
    if (name === null) {
      this.listener.changed(null);
      return;
    }
    // The system reports the deletion of a folder to the folder's own watch, with the folder's own name. The
    // watch of the parent reports it as well.
    const place = join(this.folder, folder.path);
    if (name === basename(place)) {
      const isRoot = folder === this.#root;
      const isGone = await (isRoot
        ? this.listener.isReplaced()
        : kindAt(place).then((kind) => kind === null));
      if (isGone && isRoot) this.listener.lost();
      if (isGone || folder.closed) return;
    }
    this.listener.changed(join(folder.path, name));
    if (type !== 'rename' || isIgnoredName(name)) return;
    // The watches of a moved folder stay active and would report changes under its old path.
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
      // After any other error, the folder has been deleted, or the user has no access to it.
      if (errorCodeOf(error) === 'ENOSPC') this.#tellFull();
      return null;
    }
  }

  /**
   * Watches the subfolders of a folder. The content of a new folder may be older than the watch, so it is
   * reported as changed.
   */
  async #readFolder(folder: Folder, isNew: boolean): Promise<void> {
    const entries = await opendir(join(this.folder, folder.path), { bufferSize: READ_AHEAD });
    for await (const entry of entries) {
      if (folder.closed) return;
      if (isNew) this.listener.changed(join(folder.path, entry.name));
      if (!entry.isDirectory() || isIgnoredName(entry.name)) continue;
      // Node starts to watch synchronously, and waits for a server unless the system knows the folder already.
      if (this.#isRemote) await lstat(join(this.folder, folder.path, entry.name)).catch(() => {});
      if (!folder.closed) this.#addWithinLimit(folder, entry.name, isNew);
    }
  }

  #addWithinLimit(parent: Folder, name: string, isNew: boolean): void {
    if (parent.children.has(name)) return;
    if (this.#count < MAX_FOLDERS) this.#add(parent, name, isNew);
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

  /** Runs tasks in order, a few at a time, so that the upper folders are watched first. */
  #later(work: () => Promise<void>): void {
    this.#work.add(work);
    if (this.#working >= FOLDERS_READ_AT_ONCE) return;
    this.#working += 1;
    void this.#workOn();
  }

  async #workOn(): Promise<void> {
    for (const work of this.#work) {
      this.#work.delete(work);
      // If the folder has been deleted in the meantime, the watch of its parent has reported it.
      await work().catch(() => {});
    }
    this.#working -= 1;
  }
}
