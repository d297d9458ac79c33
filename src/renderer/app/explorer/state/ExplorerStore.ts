import { createStore } from 'zustand/vanilla';
import type { ExplorerChange } from '../../../../shared/records/files';
import { onSignOut } from '../../auth/resetAllStores';
import { isInsidePath, parentPath, samePath } from '../../files/paths';
import { type FileActions, fileActions } from '../actions/fileActions';
import { FolderReader } from './FolderReader';
import {
  creationFolder,
  EMPTY,
  type ExplorerState,
  LOADING,
  type PendingCreate,
  withOpen,
} from './treeState';

interface Explorer extends ExplorerState, FileActions {
  init(rootPath: string): void;
  reset(): void;
  /** Resolves when the last pending read of the folder has been applied. */
  loadDir(folder: string): Promise<void>;
  expand(folder: string): void;
  collapse(folder: string): void;
  toggle(folder: string): void;
  collapseAll(): void;
  select(path: string | null): void;
  refreshAll(): Promise<void>;
  applyChange(change: ExplorerChange): void;
  /** Asks for the name of a new entry. Without a `parent`, the entry is created at the selection. */
  beginCreate(entry: Omit<PendingCreate, 'id' | 'parent'> & { readonly parent?: string }): void;
  cancelCreate(): void;
  beginRename(path: string): void;
  cancelRename(): void;
}

/** Returns the path itself, or its ancestor directly below the root. */
function topLevelOf(root: string, path: string): string {
  let top = path;
  while (isInsidePath(root, parentPath(top))) top = parentPath(top);
  return top;
}

let creations = 0;

export const ExplorerStore = createStore<Explorer>()((set, get, store) => {
  const reader = new FolderReader(store);

  return {
    ...EMPTY,
    ...fileActions(store, reader),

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
      reader.forget();
      set(EMPTY);
    },

    loadDir: (folder) => reader.read(folder),

    expand: (folder) => {
      set(({ expanded }) => ({ expanded: { ...expanded, [folder]: true } }));
      void get().loadDir(folder);
    },

    collapse: (folder) => {
      const { expanded, selected, renaming, creating } = get();
      if (!expanded[folder]) return;
      const { [folder]: _closed, ...stillOpen } = expanded;
      const isHidden = (path: string | null) => path !== null && isInsidePath(folder, path);
      const createsHere = creating && (samePath(folder, creating.parent) || isHidden(creating.parent));
      set({
        expanded: stillOpen,
        selected: isHidden(selected) ? folder : selected,
        renaming: isHidden(renaming) ? null : renaming,
        creating: createsHere ? null : creating,
      });
    },

    toggle: (folder) => (get().expanded[folder] ? get().collapse(folder) : get().expand(folder)),

    collapseAll: () => {
      const { rootPath, selected } = get();
      set({ expanded: {}, creating: null, selected: selected && rootPath && topLevelOf(rootPath, selected) });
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

    beginCreate: ({ parent: wanted, ...entry }) => {
      const parent = wanted ?? creationFolder(get());
      if (parent === null) return;
      const creating = { ...entry, parent, id: ++creations };
      set({ creating, renaming: null, expanded: withOpen(get(), parent) });
      void get().loadDir(parent);
    },

    cancelCreate: () => set({ creating: null }),

    beginRename: (path) => {
      const { rootPath } = get();
      if (rootPath === null || samePath(path, rootPath)) return;
      set({ renaming: path, creating: null, selected: path });
    },

    cancelRename: () => set({ renaming: null }),
  };
});

onSignOut('explorer', () => ExplorerStore.getState().reset());
