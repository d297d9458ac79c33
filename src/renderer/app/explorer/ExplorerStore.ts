import { createStore } from 'zustand/vanilla';
import type { ExplorerChange, ExplorerListing, FileResult } from '../../../shared/records/files';
import { onSignOut } from '../auth/resetAllStores';
import { coreErrorMessage } from '../backend/coreErrorMessage';
import { Turns } from '../backend/turns';
import { type DirListing, dropPaths, type ExplorerTreeState, LOADING, reconcileEntries } from './listings';
import { isInsidePath, parentPath, samePath } from './paths';

interface ExplorerState extends ExplorerTreeState {
  readonly rootPath: string | null;
  /** The open folder itself was moved or deleted. */
  readonly rootMissing: boolean;
}

interface Explorer extends ExplorerState {
  init(rootPath: string): void;
  reset(): void;
  /** Settles when the folder's last pending read has been applied. */
  loadDir(folder: string): Promise<void>;
  expand(folder: string): void;
  collapse(folder: string): void;
  toggle(folder: string): void;
  collapseAll(): void;
  select(path: string | null): void;
  refreshAll(): Promise<void>;
  applyChange(change: ExplorerChange): void;
}

const EMPTY: ExplorerState = {
  rootPath: null,
  rootMissing: false,
  dirs: {},
  expanded: {},
  selected: null,
};

interface Load {
  /** Somebody asked again while a read was under way, so its answer may be old already. */
  dirty: boolean;
  readonly done: Promise<void>;
}

async function readDir(folder: string): Promise<FileResult<ExplorerListing>> {
  try {
    return await dolva.explorer.readDir(folder);
  } catch (error) {
    return { ok: false, code: 'unknown', message: coreErrorMessage(error) };
  }
}

/** The state after a folder was read. */
function withListing(
  state: ExplorerState,
  folder: string,
  answer: FileResult<ExplorerListing>,
): ExplorerState {
  const isRoot = state.rootPath !== null && samePath(folder, state.rootPath);
  if (!answer.ok) {
    if (!isRoot && (answer.code === 'not_found' || answer.code === 'not_directory')) {
      return dropPaths(state, [folder]);
    }
    const failed: DirListing = {
      status: 'error',
      entries: [],
      truncated: false,
      error: answer.message,
      errorCode: answer.code,
    };
    return {
      ...state,
      dirs: { ...state.dirs, [folder]: failed },
      rootMissing: state.rootMissing || (isRoot && answer.code === 'not_found'),
    };
  }
  const before = state.dirs[folder];
  const entries = reconcileEntries(before?.entries ?? [], answer.entries);
  const kept = new Set(entries.map((entry) => entry.path));
  const gone = (before?.entries ?? []).filter((entry) => !kept.has(entry.path)).map((entry) => entry.path);
  const rest = dropPaths(state, gone);
  const unchanged =
    before?.status === 'ready' && before.entries === entries && before.truncated === answer.truncated;
  return {
    ...rest,
    dirs: unchanged
      ? rest.dirs
      : { ...rest.dirs, [folder]: { status: 'ready', entries, truncated: answer.truncated } },
    rootMissing: isRoot ? false : rest.rootMissing,
  };
}

/** The path itself, or the folder straight below the root that holds it. */
function topLevelOf(root: string, path: string): string {
  let top = path;
  while (isInsidePath(root, parentPath(top))) top = parentPath(top);
  return top;
}

export const ExplorerStore = createStore<Explorer>()((set, get) => {
  const roots = new Turns();
  const loads = new Map<string, Load>();

  async function readUntilClean(folder: string, load: { dirty: boolean }): Promise<void> {
    const still = roots.current();
    do {
      load.dirty = false;
      if (!get().dirs[folder]) set(({ dirs }) => ({ dirs: { ...dirs, [folder]: LOADING } }));
      const answer = await readDir(folder);
      if (!still()) return;
      set((state) => withListing(state, folder, answer));
    } while (load.dirty);
    loads.delete(folder);
  }

  return {
    ...EMPTY,

    init: (rootPath) => {
      if (get().rootPath === rootPath) {
        void get().refreshAll();
        return;
      }
      get().reset();
      set({ rootPath, dirs: { [rootPath]: LOADING } });
      void get().loadDir(rootPath);
    },

    reset: () => {
      roots.next();
      loads.clear();
      set(EMPTY);
    },

    loadDir: (folder) => {
      if (get().rootPath === null) return Promise.resolve();
      const running = loads.get(folder);
      if (running) {
        running.dirty = true;
        return running.done;
      }
      const load = { dirty: false, done: Promise.resolve() };
      loads.set(folder, load);
      load.done = readUntilClean(folder, load);
      return load.done;
    },

    expand: (folder) => {
      set(({ expanded }) => ({ expanded: { ...expanded, [folder]: true } }));
      void get().loadDir(folder);
    },

    collapse: (folder) => {
      const { expanded, selected } = get();
      if (!expanded[folder]) return;
      const { [folder]: _closed, ...stillOpen } = expanded;
      const hidden = selected !== null && isInsidePath(folder, selected);
      set({ expanded: stillOpen, selected: hidden ? folder : selected });
    },

    toggle: (folder) => (get().expanded[folder] ? get().collapse(folder) : get().expand(folder)),

    collapseAll: () => {
      const { rootPath, selected } = get();
      set({ expanded: {}, selected: selected && rootPath && topLevelOf(rootPath, selected) });
    },

    select: (selected) => set({ selected }),

    refreshAll: async () => {
      await Promise.all(Object.keys(get().dirs).map((folder) => get().loadDir(folder)));
    },

    applyChange: (change) => {
      const { rootPath, dirs, expanded, loadDir } = get();
      if (rootPath === null) return;
      if (change.rootMissing && samePath(change.root, rootPath)) {
        set({ rootMissing: true });
        return;
      }
      const touched = change.overflow ? [rootPath, ...Object.keys(expanded)] : change.dirs;
      for (const folder of touched) if (dirs[folder]) void loadDir(folder);
    },
  };
});

onSignOut('explorer', () => ExplorerStore.getState().reset());
