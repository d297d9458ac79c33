import type { ExplorerEntry } from '../../../shared/records/files';
import { isInsidePath, samePath } from './paths';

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

export interface ExplorerTreeState {
  /** By the exact path of the folder. */
  readonly dirs: Readonly<Record<string, DirListing>>;
  /** The open folders; the root is always open and never among them. */
  readonly expanded: PathSet;
  readonly selected: string | null;
}

const COMPARED = ['path', 'kind', 'size', 'mtimeMs', 'ext', 'symlink'] as const;

/**
 * The new entries with the old objects wherever nothing changed, and the old list itself when nothing
 * changed at all: rows are drawn again only for a new object.
 */
export function reconcileEntries(
  before: readonly ExplorerEntry[],
  now: readonly ExplorerEntry[],
): readonly ExplorerEntry[] {
  const known = new Map(before.map((entry) => [entry.path, entry]));
  const merged = now.map((entry) => {
    const old = known.get(entry.path);
    return old && COMPARED.every((field) => old[field] === entry[field]) ? old : entry;
  });
  const unchanged = merged.length === before.length && merged.every((entry, at) => entry === before[at]);
  return unchanged ? before : merged;
}

function isUnder(gone: readonly string[], path: string): boolean {
  return gone.some((folder) => samePath(folder, path) || isInsidePath(folder, path));
}

function keysOutside<Value>(
  record: Readonly<Record<string, Value>>,
  gone: readonly string[],
): Readonly<Record<string, Value>> {
  return Object.fromEntries(Object.entries(record).filter(([path]) => !isUnder(gone, path)));
}

/** Forgets everything at or below the given paths. */
export function dropPaths<State extends ExplorerTreeState>(state: State, gone: readonly string[]): State {
  if (gone.length === 0) return state;
  return {
    ...state,
    dirs: keysOutside(state.dirs, gone),
    expanded: keysOutside(state.expanded, gone),
    selected: state.selected !== null && isUnder(gone, state.selected) ? null : state.selected,
  };
}
