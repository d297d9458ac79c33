import type { DolvaApi } from '../../../shared/dolvaApi';
import { compareExplorerEntries } from '../../../shared/explorerOrder';
import type { ExplorerEntry, ExplorerListing, FileFailure, FileResult } from '../../../shared/records/files';
import { baseName, isInsidePath, parentPath } from '../files/paths';

const GONE: FileFailure = { ok: false, code: 'not_found', message: 'That item no longer exists.' };

/** In-memory implementation of the explorer API for tests. The paths of folders end with a slash. */
export class FakeDisk {
  readonly reads: string[] = [];
  /** Delays the responses of `readDir`. They still list the files that existed at the time of the request. */
  answersAfter: Promise<unknown> = Promise.resolve();
  #paths: Set<string>;

  constructor(...paths: readonly string[]) {
    this.#paths = new Set(paths);
  }

  add(path: string): void {
    this.#paths.add(path);
  }

  /** Removes a file, or a folder with all its content. */
  remove(path: string): void {
    for (const other of this.#paths) if (`${other}/`.startsWith(`${path}/`)) this.#paths.delete(other);
  }

  move(from: string, to: string): void {
    const moved = (path: string) => (`${path}/`.startsWith(`${from}/`) ? to + path.slice(from.length) : path);
    this.#paths = new Set([...this.#paths].map(moved));
  }

  readonly explorer: Partial<DolvaApi['explorer']> = {
    readDir: async (folder) => {
      this.reads.push(folder);
      const answer = this.#list(folder);
      await this.answersAfter;
      return answer;
    },
    create: async ({ parent, name, kind }) => {
      const path = `${parent}/${name}`;
      this.add(kind === 'folder' ? `${path}/` : path);
      return { ok: true, path };
    },
    rename: async ({ path, newName }) => {
      const to = `${parentPath(path)}/${newName}`;
      this.move(path, to);
      return { ok: true, path: to };
    },
    trash: async ({ paths }) => {
      for (const path of paths) this.remove(path);
      return { ok: true, trashed: paths, failed: [] };
    },
    importEntries: async ({ sources, targetDir }) => {
      const imported = sources.map((from) => ({ from, to: `${targetDir}/${baseName(from)}` }));
      for (const { from, to } of imported) this.move(from, to);
      return { ok: true, imported, failed: [] };
    },
  };

  #list(folder: string): FileResult<ExplorerListing> {
    if (!this.#paths.has(`${folder}/`)) return GONE;
    const entries = [...this.#paths].flatMap((text): ExplorerEntry[] => {
      const path = text.replace(/\/$/, '');
      if (parentPath(path) !== folder || !isInsidePath(folder, path)) return [];
      const kind = text === path ? 'file' : 'folder';
      return [{ name: baseName(path), path, kind, size: 0, mtimeMs: 0, ext: '' }];
    });
    return { ok: true, entries: entries.sort(compareExplorerEntries), truncated: false };
  }
}
