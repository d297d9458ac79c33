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
  /** Which open of a page is the latest; an older one that finishes later changes nothing. */
  const generations = new Map<number, number>();
  const trackedPages = new Set<number>();
  let lastGeneration = 0;

  const nextGeneration = (page: number) => {
    lastGeneration += 1;
    generations.set(page, lastGeneration);
    return lastGeneration;
  };

  const stopWatch = (page: number) => {
    watches.get(page)?.stop();
    watches.delete(page);
  };

  const closeExplorerRoot = (page: number) => {
    nextGeneration(page);
    roots.delete(page);
    stopWatch(page);
  };

  const closeAllExplorerRoots = () => {
    generations.clear();
    roots.clear();
    for (const page of [...watches.keys()]) stopWatch(page);
  };
  owner.own(closeAllExplorerRoots);

  return {
    openExplorerRoot: (page, folder, onChange) =>
      resultOf(async () => {
        if (typeof folder !== 'string' || folder.trim() === '') {
          throw new ExplorerRefusal('not_found', 'Choose a folder.');
        }
        if (!isAbsolutePath(folder)) {
          throw new ExplorerRefusal('invalid_name', 'The folder path must be absolute.');
        }
        const generation = nextGeneration(page);
        const root = resolve(folder);
        const realRoot = await realpath(root);
        if (!(await stat(realRoot)).isDirectory()) throw notAFolder();
        if (generations.get(page) !== generation) {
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
    closeAllExplorerRoots,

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
