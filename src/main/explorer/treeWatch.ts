import { watch } from 'node:fs';
import { FolderWatches } from './FolderWatches';

export interface TreeListener {
  /** The path relative to the watched folder; null when the system lost track of what changed. */
  changed(path: string | null): void;
  /** The watched folder is gone, or can no longer be watched. */
  lost(): void;
}

export interface TreeWatch {
  /** Makes sure of one folder that is being looked at, wherever it lies in the tree. */
  cover(path: string): void;
  stop(): void;
}

/** Follows everything below a folder. Throws when the folder itself can't be watched. */
export function watchTree(platform: NodeJS.Platform, folder: string, listener: TreeListener): TreeWatch {
  // Only these two systems watch a whole tree by themselves. Elsewhere Node opens a watch for every single
  // file: 100,000 of them hold the process up for seconds and use up what the user may have.
  if (platform !== 'darwin' && platform !== 'win32') return new FolderWatches(folder, listener);
  const watcher = watch(folder, { recursive: true, persistent: false }, (_type, path) =>
    listener.changed(path),
  );
  watcher.on('error', () => listener.lost());
  return { cover: () => {}, stop: () => watcher.close() };
}
