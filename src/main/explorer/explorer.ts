import { realpath, stat } from 'node:fs/promises';
import { basename, relative, resolve } from 'node:path';
import type { Owner } from '../../shared/lifecycle';
import type { ExplorerServices } from '../services/explorer';
import { createEntry, notAFolder } from './createEntry';
import { ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import { ExplorerRefusal, resultOf } from './failures';
import { importEntries } from './importEntries';
import { readFolder } from './readFolder';
import { renameEntry } from './renameEntry';
import { trashEntries } from './trashEntries';
import type { TreeWatch } from './treeWatch';
import { watchExplorerRoot } from './watchExplorerRoot';

export interface ExplorerOptions {
  readonly platform: NodeJS.Platform;
  /** Closes every root with it. */
  readonly owner: Owner;
  readonly moveToTrash: (path: string) => Promise<void>;
}

export function createExplorer({ platform, owner, moveToTrash }: ExplorerOptions): ExplorerServices {
  const roots = new ExplorerRoots(platform);
  const watches = new Map<number, TreeWatch>();
  /** The latest open of each page; an older one that finishes later changes nothing. */
  const latestOpens = new Map<number, symbol>();
  const trackedPages = new Set<number>();

  const stopWatch = (page: number) => {
    watches.get(page)?.stop();
    watches.delete(page);
  };

  const closeExplorerRoot = (page: number) => {
    latestOpens.delete(page);
    roots.delete(page);
    stopWatch(page);
  };

  owner.own(() => {
    for (const page of [...latestOpens.keys()]) closeExplorerRoot(page);
  });

  return {
    openExplorerRoot: (page, folder, onChange) =>
      resultOf(async () => {
        if (typeof folder !== 'string' || folder.trim() === '') {
          throw new ExplorerRefusal('not_found', 'Choose a folder.');
        }
        if (!isAbsolutePath(folder)) {
          throw new ExplorerRefusal('invalid_name', 'The folder path must be absolute.');
        }
        const thisOpen = Symbol();
        latestOpens.set(page, thisOpen);
        const root = resolve(folder);
        const realRoot = await realpath(root);
        if (!(await stat(realRoot)).isDirectory()) throw notAFolder();
        if (latestOpens.get(page) !== thisOpen) {
          throw new ExplorerRefusal('busy', 'Another folder was opened in the meantime.');
        }
        stopWatch(page);
        roots.set(page, { root, realRoot });
        const watch = watchExplorerRoot(platform, { root, realRoot }, onChange);
        if (watch) watches.set(page, watch);
        return { root, name: basename(root) || root, key: roots.fold(realRoot) };
      }),

    trackRootOwner: (page) => {
      if (page.destroyed) {
        closeExplorerRoot(page.id);
        return;
      }
      if (trackedPages.has(page.id)) return;
      trackedPages.add(page.id);
      page.onDestroyed.once(() => {
        trackedPages.delete(page.id);
        closeExplorerRoot(page.id);
      });
    },
    closeExplorerRoot,

    readExplorerDir: (page, folder) =>
      resultOf(async () => {
        const { path, realPath, realRoot } = await roots.resolveFolder(page, folder);
        // Before the folder is read, or a change between the two would show nowhere.
        watches.get(page)?.cover(relative(realRoot, realPath));
        return readFolder(path);
      }),
    createExplorerEntry: (page, request) => resultOf(() => createEntry(roots, page, request)),
    renameExplorerEntry: (page, request) => resultOf(() => renameEntry(roots, page, request)),
    trashExplorerEntries: (page, request) => resultOf(() => trashEntries(roots, page, request, moveToTrash)),
    importExplorerEntries: (page, request) => resultOf(() => importEntries(roots, page, request)),
  };
}
