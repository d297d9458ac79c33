import { stat } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { realPathOf } from '../../node/realPathOf';
import type { Owner } from '../../shared/lifecycle';
import type {
  ExplorerChange,
  ExplorerCreateRequest,
  ExplorerImportAnswer,
  ExplorerImportRequest,
  ExplorerListing,
  ExplorerRenameRequest,
  ExplorerRootInfo,
  ExplorerTrashAnswer,
  ExplorerTrashRequest,
  FileResult,
} from '../../shared/records/files';
import type { ShellPage, ShellSystem } from '../../shell/shell';
import { ExplorerRefusal, resultOf } from '../files/failures';
import type { TreeWatch } from '../files/treeWatch';
import type { HandlersOf } from '../handlers/handler';
import { createEntry, notAFolder } from './createEntry';
import { ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import { FileWatches } from './FileWatches';
import { importEntries } from './importEntries';
import { refuseUnreachable, whileReachable } from './reachable';
import { readFolder } from './readFolder';
import { renameEntry } from './renameEntry';
import { trashEntries } from './trashEntries';
import { watchExplorerRoot } from './watchExplorerRoot';

/**
 * Manages the root folder that each page has open, and all operations inside it. The owner is the id of the
 * page.
 */
export interface Explorer {
  readonly handlers: HandlersOf<'explorer'>;
  openRoot(
    owner: number,
    folder: string,
    onChange: (change: ExplorerChange) => void,
  ): Promise<FileResult<ExplorerRootInfo>>;
  /** Closes the root of a page when the page is closed. */
  closeWith(page: ShellPage): void;
  closeRoot(owner: number): void;
  readFolder(owner: number, folder: string): Promise<FileResult<ExplorerListing>>;
  /**
   * Reports changes to these files, even if they are outside the root or the root has too many folders to
   * watch them all. Replaces the previous list.
   */
  followFiles(owner: number, paths: readonly string[]): Promise<void>;
  create(owner: number, request: ExplorerCreateRequest): Promise<FileResult<{ path: string }>>;
  rename(owner: number, request: ExplorerRenameRequest): Promise<FileResult<{ path: string }>>;
  trash(owner: number, request: ExplorerTrashRequest): Promise<FileResult<ExplorerTrashAnswer>>;
  importEntries(owner: number, request: ExplorerImportRequest): Promise<FileResult<ExplorerImportAnswer>>;
}

export interface ExplorerOptions {
  readonly platform: NodeJS.Platform;
  /** Closes all roots when it ends. */
  readonly owner: Owner;
  readonly moveToTrash: ShellSystem['moveToTrash'];
  /**
   * Called when a file or folder has been moved or renamed. Pages get the result of the operation afterwards.
   */
  readonly onMoved?: (from: string, to: string) => Promise<void>;
}

export function createExplorer({ platform, owner, moveToTrash, onMoved }: ExplorerOptions): Explorer {
  const roots = new ExplorerRoots(platform);
  const watches = new Map<number, TreeWatch>();
  /**
   * Identifies the latest attempt of each page to open a root. If an older one finishes later, it is ignored.
   */
  const latestOpens = new Map<number, symbol>();
  const trackedPages = new Set<number>();
  const followedFiles = new Map<number, readonly string[]>();
  /**
   * For each page, the folders that were read through a symbolic link, with their paths without the link.
   * Changes are reported for the latter only.
   */
  const linkedFolders = new Map<number, Map<string, string>>();
  /** Watches of the followed files outside the root. */
  const outsideWatches = new Map<number, FileWatches>();

  const stopWatch = (page: number) => {
    for (const watchesOfPages of [watches, outsideWatches]) {
      watchesOfPages.get(page)?.stop();
      watchesOfPages.delete(page);
    }
  };

  const cover = async (page: number, folder: string) => {
    const { path, realPath, root, realRoot } = await roots.resolveFolder(page, folder);
    const fromRoot = relative(realRoot, realPath);
    await watches.get(page)?.cover(fromRoot);
    if (!roots.isSame(path, join(root, fromRoot))) linkedFolders.get(page)?.set(path, join(root, fromRoot));
    return path;
  };
  const followOutside = async (page: number) => {
    const files = followedFiles.get(page) ?? [];
    await outsideWatches.get(page)?.follow(files.filter((file) => !roots.hasPath(page, file)));
  };
  const coverFollowed = async (page: number) => {
    const folders = new Set(followedFiles.get(page)?.map((file) => dirname(file)));
    // Some folders may be outside the root or deleted.
    for (const folder of folders) await cover(page, folder).catch(() => {});
  };

  const closeRoot = (page: number) => {
    latestOpens.delete(page);
    roots.delete(page);
    linkedFolders.delete(page);
    stopWatch(page);
  };

  owner.own(() => {
    for (const page of [...latestOpens.keys()]) closeRoot(page);
  });

  const service: Omit<Explorer, 'handlers'> = {
    openRoot: (page, folder, onChange) =>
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
        await refuseUnreachable(root);
        const realRoot = await realPathOf(root);
        if (!(await stat(realRoot)).isDirectory()) throw notAFolder();
        const links = new Map<string, string>();
        const watch = await watchExplorerRoot(platform, { root, realRoot }, (change) =>
          onChange(withLinkedPaths(change, links)),
        );
        if (latestOpens.get(page) !== thisOpen) {
          watch?.stop();
          throw new ExplorerRefusal('busy', 'Another folder was opened in the meantime.');
        }
        stopWatch(page);
        roots.set(page, { root, realRoot });
        linkedFolders.set(page, links);
        if (watch) watches.set(page, watch);
        const tellFiles = (files: readonly string[]) => onChange({ root, dirs: [], files, overflow: false });
        outsideWatches.set(page, new FileWatches(tellFiles, roots.fold.bind(roots)));
        // Not awaited, because a server outside the root may be out of reach.
        void followOutside(page);
        await coverFollowed(page);
        return { root, name: basename(root) || root, key: roots.fold(realRoot) };
      }),

    closeWith: (page) => {
      if (page.destroyed) {
        closeRoot(page.id);
        return;
      }
      if (trackedPages.has(page.id)) return;
      trackedPages.add(page.id);
      page.onDestroyed.once(() => {
        trackedPages.delete(page.id);
        followedFiles.delete(page.id);
        closeRoot(page.id);
      });
    },
    closeRoot,

    readFolder: (page, folder) =>
      resultOf(async () => {
        // The folder is watched before it is read, so that no change in between is missed.
        const path = await cover(page, folder);
        return whileReachable(path, readFolder(path));
      }),
    followFiles: async (page, paths) => {
      followedFiles.set(page, paths);
      await Promise.all([followOutside(page), coverFollowed(page)]);
    },
    create: (page, request) => resultOf(() => createEntry(roots, page, request)),
    rename: (page, request) =>
      resultOf(async () => {
        const renamed = await renameEntry(roots, page, request);
        await onMoved?.(request.path, renamed.path);
        return renamed;
      }),
    trash: (page, request) => resultOf(() => trashEntries(roots, page, request, moveToTrash)),
    importEntries: (page, request) =>
      resultOf(async () => {
        const answer = await importEntries(roots, page, request);
        if (request.mode === 'move') for (const { from, to } of answer.imported) await onMoved?.(from, to);
        return answer;
      }),
  };
  return {
    ...service,
    handlers: {
      EXPLORER_OPEN_ROOT: async ({ page }, folder) => {
        const answer = await service.openRoot(page.id, folder, (change) =>
          page.push('EXPLORER_CHANGED', change),
        );
        if (answer.ok) service.closeWith(page);
        return answer;
      },
      EXPLORER_CLOSE_ROOT: ({ page }) => service.closeRoot(page.id),
      EXPLORER_READ_DIR: ({ page }, folder) => service.readFolder(page.id, folder),
      EXPLORER_FOLLOW_FILES: ({ page }, paths) => service.followFiles(page.id, paths.map(String)),
      EXPLORER_CREATE: ({ page }, request) => service.create(page.id, request),
      EXPLORER_RENAME: ({ page }, request) => service.rename(page.id, request),
      EXPLORER_TRASH: ({ page }, request) => service.trash(page.id, request),
      EXPLORER_IMPORT: ({ page }, request) => service.importEntries(page.id, request),
    },
  };
}

/** Adds the paths of changed files and folders that a page has read through links. */
function withLinkedPaths(change: ExplorerChange, links: ReadonlyMap<string, string>): ExplorerChange {
  const dirs = [...change.dirs];
  const files = [...change.files];
  for (const [linked, folder] of links) {
    if (!change.dirs.includes(folder)) continue;
    dirs.push(linked);
    const changed = change.files.filter((file) => dirname(file) === folder);
    files.push(...changed.map((file) => join(linked, basename(file))));
  }
  return { ...change, dirs, files };
}
