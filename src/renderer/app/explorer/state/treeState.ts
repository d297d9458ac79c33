import { compareExplorerEntries } from '../../../../shared/explorerOrder';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { baseName, movedPath, parentPath, withoutTrailingSeparators } from '../../files/paths';

/** Content of one folder. The old entries remain while it is read again. */
export interface DirListing {
  readonly status: 'loading' | 'ready' | 'error';
  /** Sorted by the core: folders first, then by name. */
  readonly entries: readonly ExplorerEntry[];
  /** Whether the folder has more entries than the core lists. */
  readonly truncated: boolean;
  readonly error?: string;
  readonly errorCode?: string;
}

export const LOADING: DirListing = { status: 'loading', entries: [], truncated: false };

export type PathSet = Readonly<Record<string, true>>;

/** New entry whose name is still being entered. */
export interface PendingCreate {
  /** Distinguishes this request from the next one, which may start before this one has finished. */
  readonly id: number;
  readonly parent: string;
  readonly kind: 'file' | 'folder';
  /** Id of a type in `NEW_FILE_TYPES`. */
  readonly template?: string;
}

export interface ExplorerState {
  readonly rootPath: string | null;
  /** Whether the open folder itself was moved or deleted. */
  readonly rootMissing: boolean;
  /** Folder contents, keyed by the exact path of the folder. */
  readonly dirs: Readonly<Record<string, DirListing>>;
  /** Paths of the expanded folders. The root is always expanded and not included. */
  readonly expanded: PathSet;
  readonly selected: string | null;
  /** Path of the entry whose name is being edited. */
  readonly renaming: string | null;
  readonly creating: PendingCreate | null;
  /** Paths of new rows that are highlighted. */
  readonly recentlyAdded: PathSet;
}

export const EMPTY: ExplorerState = {
  rootPath: null,
  rootMissing: false,
  dirs: {},
  expanded: {},
  selected: null,
  renaming: null,
  creating: null,
  recentlyAdded: {},
};

type PathTest = (path: string) => boolean;

/**
 * Returns a test for paths that equal one of the given paths or lie below it. Looks up the ancestors of each
 * path, because both sides may have thousands of paths.
 */
function isAtOrUnder(paths: readonly string[]): PathTest {
  const tops = new Set(paths.map(withoutTrailingSeparators));
  return (path) => {
    for (let at = withoutTrailingSeparators(path); ; at = parentPath(at)) {
      if (tops.has(at)) return true;
      if (parentPath(at) === at) return false;
    }
  };
}

function keysWithout<Value>(record: Readonly<Record<string, Value>>, isGone: PathTest) {
  const kept = Object.entries(record).filter(([path]) => !isGone(path));
  // An unchanged record is returned as it is, so that the rows aren't built again.
  return kept.length === Object.keys(record).length ? record : Object.fromEntries(kept);
}

/** Removes the given paths and everything below them from the state. */
export function dropExplorerPaths(state: ExplorerState, paths: readonly string[]): ExplorerState {
  if (paths.length === 0) return state;
  const isGone = isAtOrUnder(paths);
  const { selected, renaming, creating } = state;
  return {
    ...state,
    dirs: keysWithout(state.dirs, isGone),
    expanded: keysWithout(state.expanded, isGone),
    recentlyAdded: keysWithout(state.recentlyAdded, isGone),
    selected: selected !== null && isGone(selected) ? null : selected,
    renaming: renaming !== null && isGone(renaming) ? null : renaming,
    creating: creating !== null && isGone(creating.parent) ? null : creating,
  };
}

/** Updates the paths of a renamed file or folder and of everything inside it. */
function renameExplorerPrefix(state: ExplorerState, from: string, to: string): ExplorerState {
  const renamed = (path: string) => movedPath(path, from, to);
  const dirs = Object.entries(state.dirs).map(([folder, listing]): [string, DirListing] => {
    const key = renamed(folder);
    if (key === folder) return [folder, listing];
    const entries = listing.entries.map((entry) => ({ ...entry, path: renamed(entry.path) }));
    return [key, { ...listing, entries }];
  });
  return {
    ...state,
    dirs: Object.fromEntries(dirs),
    expanded: Object.fromEntries(Object.keys(state.expanded).map((folder) => [renamed(folder), true])),
    selected: state.selected && renamed(state.selected),
  };
}

/**
 * Returns the entry at a path. Returns undefined for the root and for entries of folders that were not read
 * yet.
 */
function entryAt(dirs: ExplorerState['dirs'], path: string): ExplorerEntry | undefined {
  return dirs[parentPath(path)]?.entries.find((entry) => entry.path === path);
}

/**
 * Returns the folder for items that are created or dropped on an entry: the folder itself, or the parent
 * folder of a file.
 */
export function folderFor({ kind, path }: ExplorerEntry): string {
  return kind === 'folder' ? path : parentPath(path);
}

/** Returns the folder for a new entry if the caller specifies none. */
export function creationFolder({ rootPath, dirs, selected }: ExplorerState): string | null {
  if (selected === null) return rootPath;
  const entry = entryAt(dirs, selected);
  if (entry) return folderFor(entry);
  // A new file is selected even if its folder has too many entries to list it.
  const parent = parentPath(selected);
  return dirs[parent]?.truncated ? parent : rootPath;
}

export function withOpen({ rootPath, expanded }: ExplorerState, folder: string): PathSet {
  return folder === rootPath ? expanded : { ...expanded, [folder]: true };
}

/** Removes entries from the listings immediately, before the folders are read again. */
export function dropEntries(state: ExplorerState, paths: readonly string[]): ExplorerState {
  const dirs = { ...state.dirs };
  for (const path of paths) {
    const folder = parentPath(path);
    const listing = dirs[folder];
    if (listing)
      dirs[folder] = { ...listing, entries: listing.entries.filter((entry) => entry.path !== path) };
  }
  return dropExplorerPaths({ ...state, dirs }, paths);
}

/**
 * Shows a renamed or moved entry at its new position before the folder is read again, which avoids flicker.
 */
export function moveEntry(state: ExplorerState, from: string, to: string): ExplorerState {
  if (from === to) return state;
  const entry = entryAt(state.dirs, from);
  const next = dropEntries(renameExplorerPrefix(state, from, to), [from]);
  const folder = parentPath(to);
  const listing = next.dirs[folder];
  if (!entry || listing?.status !== 'ready') return next;
  const moved = { ...entry, path: to, name: baseName(to) };
  const after = listing.entries.findIndex((other) => compareExplorerEntries(moved, other) < 0);
  const entries = listing.entries.toSpliced(after < 0 ? listing.entries.length : after, 0, moved);
  return { ...next, dirs: { ...next.dirs, [folder]: { ...listing, entries } } };
}
