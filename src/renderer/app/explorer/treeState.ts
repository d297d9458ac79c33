import { compareExplorerEntries } from '../../../shared/explorerOrder';
import type { ExplorerEntry } from '../../../shared/records/files';
import { baseName, isInsidePath, parentPath, samePath, withoutTrailingSeparators } from './paths';

/** What is known of one folder. Its entries stay while it is read again. */
export interface DirListing {
  readonly status: 'loading' | 'ready' | 'error';
  /** In the core's order: folders first, then by name. */
  readonly entries: readonly ExplorerEntry[];
  /** The core listed only the first few thousand. */
  readonly truncated: boolean;
  readonly error?: string;
  readonly errorCode?: string;
}

export const LOADING: DirListing = { status: 'loading', entries: [], truncated: false };

export type PathSet = Readonly<Record<string, true>>;

/** A new entry that still gets its name. */
export interface PendingCreate {
  /** Tells one request from the next, which may come while the first is still being carried out. */
  readonly id: number;
  readonly parent: string;
  readonly kind: 'file' | 'folder';
  /** The id of a new-file type. */
  readonly template?: string;
}

export interface ExplorerState {
  readonly rootPath: string | null;
  /** The open folder itself was moved or deleted. */
  readonly rootMissing: boolean;
  /** By the exact path of the folder. */
  readonly dirs: Readonly<Record<string, DirListing>>;
  /** The open folders; the root is always open and never among them. */
  readonly expanded: PathSet;
  readonly selected: string | null;
  /** The path whose name is being edited. */
  readonly renaming: string | null;
  readonly creating: PendingCreate | null;
  /** The rows that flash. */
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

/** Asks for each folder above a path, as there may be thousands of paths on either side. */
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
  // Rows are built anew for a new record only.
  return kept.length === Object.keys(record).length ? record : Object.fromEntries(kept);
}

/** Forgets everything at or below the given paths. */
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

/** Carries what is known of a file or folder, and of all that lies in it, over to its new path. */
function renameExplorerPrefix(state: ExplorerState, from: string, to: string): ExplorerState {
  const renamed = (path: string) => {
    if (samePath(path, from)) return to;
    return isInsidePath(from, path) ? to + path.slice(withoutTrailingSeparators(from).length) : path;
  };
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

/** What the tree shows at a path; nothing for the root and for what lies in a folder never read. */
function entryAt(dirs: ExplorerState['dirs'], path: string): ExplorerEntry | undefined {
  return dirs[parentPath(path)]?.entries.find((entry) => entry.path === path);
}

/** Where something goes that is made or dropped at an entry: into a folder, or beside a file. */
export function folderFor({ kind, path }: ExplorerEntry): string {
  return kind === 'folder' ? path : parentPath(path);
}

/** Where a new entry goes unless somebody says otherwise. */
export function creationFolder({ rootPath, dirs, selected }: ExplorerState): string | null {
  const entry = selected === null ? undefined : entryAt(dirs, selected);
  return entry ? folderFor(entry) : rootPath;
}

export function withOpen({ rootPath, expanded }: ExplorerState, folder: string): PathSet {
  return folder === rootPath ? expanded : { ...expanded, [folder]: true };
}

/** Takes entries out of the listings that show them, ahead of the next reading. */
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

/** Shows a renamed or moved entry in its new place ahead of the next reading, so that nothing flickers. */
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
