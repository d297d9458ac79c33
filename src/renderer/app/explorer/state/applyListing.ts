import type { ExplorerEntry, ExplorerListing, FileResult } from '../../../../shared/records/files';
import { samePath } from '../../files/paths';
import { type DirListing, dropExplorerPaths, type ExplorerState, LOADING } from './treeState';

const COMPARED = ['path', 'kind', 'size', 'mtimeMs', 'ext', 'symlink'] as const;

/**
 * Returns the new entries, but reuses the old objects of unchanged ones. Returns the old list if nothing has
 * changed. Rows only render again for a new object.
 */
function reconcileEntries(
  before: readonly ExplorerEntry[],
  now: readonly ExplorerEntry[],
): readonly ExplorerEntry[] {
  if (before.length === 0 && now.length > 0) return now;
  const known = new Map(before.map((entry) => [entry.path, entry]));
  const merged = now.map((entry) => {
    const old = known.get(entry.path);
    return old && COMPARED.every((field) => old[field] === entry[field]) ? old : entry;
  });
  const unchanged = merged.length === before.length && merged.every((entry, at) => entry === before[at]);
  return unchanged ? before : merged;
}

function pathsMissingIn(listing: readonly ExplorerEntry[], entries: readonly ExplorerEntry[]) {
  const paths = new Set(listing.map(({ path }) => path));
  return entries.filter(({ path }) => !paths.has(path)).map(({ path }) => path);
}

export interface AppliedListing {
  readonly state: ExplorerState;
  /** Paths that are new since the previous read. Empty for the first read. */
  readonly added: readonly string[];
}

/** Returns the state of the tree after a folder was read. */
export function applyListing(
  state: ExplorerState,
  folder: string,
  answer: FileResult<ExplorerListing>,
): AppliedListing {
  const isRoot = state.rootPath !== null && samePath(folder, state.rootPath);
  if (!answer.ok) {
    const { code, message } = answer;
    if (!isRoot && (code === 'not_found' || code === 'not_directory')) {
      return { state: dropExplorerPaths(state, [folder]), added: [] };
    }
    const failed: DirListing = {
      status: 'error',
      entries: [],
      truncated: false,
      error: message,
      errorCode: code,
    };
    const rootMissing = state.rootMissing || (isRoot && code === 'not_found');
    return { state: { ...state, dirs: { ...state.dirs, [folder]: failed }, rootMissing }, added: [] };
  }
  const { truncated } = answer;
  const before = state.dirs[folder] ?? LOADING;
  const entries = reconcileEntries(before.entries, answer.entries);
  const wasReady = before.status === 'ready';
  if (wasReady && before.entries === entries && before.truncated === truncated) {
    return { state: isRoot ? { ...state, rootMissing: false } : state, added: [] };
  }
  const rest = dropExplorerPaths(state, pathsMissingIn(entries, before.entries));
  return {
    state: {
      ...rest,
      dirs: { ...rest.dirs, [folder]: { status: 'ready', entries, truncated } },
      rootMissing: isRoot ? false : rest.rootMissing,
    },
    added: wasReady ? pathsMissingIn(before.entries, entries) : [],
  };
}
