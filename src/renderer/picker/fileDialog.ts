import { createStore, type StoreApi } from 'zustand/vanilla';
import { foldedText } from '../../shared/foldedText';
import type { DialogRequest, DolvaShellApi, FolderItem, FolderView } from '../../shared/pageWire';
import { Turns } from '../app/backend/turns';
import { baseName, joinPath, parentPath } from '../app/files/paths';
import { canPick, completionsOf, type Sorting, type SortKey, sortItems, visibleItems } from './listing';
import { NOTHING, pickOne, type Selection } from './selection';
import { absoluteTypedPath, piecesOfTypedPath, separatorOf } from './typedPath';

export interface DialogShell extends Pick<DolvaShellApi, 'listFolder' | 'makeFolder'> {
  /** Closes the dialog. An empty list cancels it. */
  answer(paths: readonly string[]): void;
}

export interface Completion {
  readonly item: FolderItem;
  /** Text of the path field with the completed name. */
  readonly text: string;
}

interface DialogState {
  /** Null until the first folder has been read. */
  readonly folder: FolderView | null;
  readonly reading: boolean;
  readonly sorting: Sorting;
  /** Index of the active filter of the request. */
  readonly filter: number;
  readonly rows: readonly FolderItem[];
  /** Number of rows that can be picked. They are the first ones, because folders come first. */
  readonly pickable: number;
  readonly selection: Selection;
  /** Text of the path field, or null while it shows the path of the open folder. */
  readonly typed: string | null;
  /** File name for saving. */
  readonly name: string;
  /** Name of an existing file, once the user was asked whether to replace it. */
  readonly replaces: string | null;
  /** Why the last step failed. */
  readonly problem: string | null;
}

export interface FileDialog extends DialogState {
  open(path: string): Promise<boolean>;
  up(): Promise<void>;
  select(selection: Selection): void;
  /** Opens a folder, or chooses a file. */
  enter(row: number): Promise<void>;
  sortBy(key: SortKey): void;
  setFilter(filter: number): void;
  type(path: string | null): void;
  complete(typed: string): Promise<readonly Completion[]>;
  /** Opens the typed path. Returns false if it doesn't exist. */
  goToTyped(): Promise<boolean>;
  setName(name: string): void;
  makeFolder(name: string): Promise<boolean>;
  /** Does what the main button does. */
  confirm(): Promise<void>;
  cancel(): void;
}

function sentenceOf(error: unknown): string {
  return String(error instanceof Error ? error.message : error).replace(/^Error: /, '');
}

export function pickedItems({ rows, selection }: DialogState): readonly FolderItem[] {
  return rows.filter((_item, row) => selection.picked.has(row));
}

/** The logic of a file dialog, without its components. */
export function createFileDialog(request: DialogRequest, shell: DialogShell): StoreApi<FileDialog> {
  const reads = new Turns();
  const list = (path: string) => shell.listFolder(path, request.files ? 'all' : 'some');
  /** The folder that was last read for completions. */
  let completed: { readonly folder: string; readonly view: Promise<FolderView> } | null = null;

  return createStore<FileDialog>()((set, get) => {
    function rowsOf(folder: FolderView, sorting: Sorting, filter: number) {
      const rows = visibleItems(sortItems(folder.items, sorting), request.filters[filter]?.extensions);
      const firstOther = rows.findIndex((item) => !canPick(item, request));
      return { rows, pickable: firstOther < 0 ? rows.length : firstOther, sorting, filter };
    }

    function show(folder: FolderView, selected?: string): void {
      completed = null;
      const shown = rowsOf(folder, get().sorting, get().filter);
      const row = shown.rows.findIndex(({ path }) => path === selected);
      const selection = row < 0 ? NOTHING : pickOne(row);
      set({ ...shown, folder, selection, reading: false, typed: null, problem: null, replaces: null });
    }

    /**
     * Shows the folder that `ask` resolves with. Returns false if the read failed or a later one replaced it.
     */
    async function showRead(ask: () => Promise<FolderView>, selected?: string): Promise<boolean> {
      reads.next();
      const still = reads.current();
      const { typed: typedBefore } = get();
      set({ reading: true, problem: null });
      try {
        const folder = await ask();
        if (!still()) return false;
        const { typed } = get();
        show(folder, selected);
        // A folder that loads slowly must not replace what the user has typed meanwhile.
        if (typed !== typedBefore) set({ typed });
        return true;
      } catch (error) {
        if (still()) set({ reading: false, problem: sentenceOf(error) });
        return false;
      }
    }

    function rearrange(sorting: Sorting, filter: number): void {
      const { folder, rows, selection } = get();
      if (!folder) return;
      const at = rows[selection.cursor]?.path;
      const shown = rowsOf(folder, sorting, filter);
      const row = shown.rows.findIndex(({ path }) => path === at);
      set({ ...shown, selection: row < 0 ? NOTHING : pickOne(row) });
    }

    async function save(shown: FolderView): Promise<void> {
      const name = withExtension(get().name.trim());
      if (name === '') return;
      if (/[/\\]/.test(name)) {
        set({ problem: 'A name can’t contain “/” or “\\”.' });
        return;
      }
      // Read before the folder is listed, because a second press must not answer a question that appears meanwhile.
      const { replaces } = get();
      // Somebody else may have saved a file with this name since the folder was listed.
      const folder = await shell.listFolder(shown.path, 'names').catch((error: unknown) => {
        set({ problem: sentenceOf(error) });
        return null;
      });
      if (!folder || get().folder !== shown || withExtension(get().name.trim()) !== name) return;
      // Some file systems ignore case and how “ü” is stored, and asking unnecessarily does no harm.
      const existing = folder.items.find(
        (item) => item.kind === 'file' && foldedText(item.name) === foldedText(name),
      );
      if (existing && replaces !== existing.name) set({ replaces: existing.name, problem: null });
      else shell.answer([joinPath(folder.path, name)]);
    }

    function withExtension(name: string): string {
      const [extension] = request.filters[get().filter]?.extensions ?? [];
      const needsOne = name !== '' && extension && extension !== '*' && !/[^.]\.[^.]+$/.test(name);
      return needsOne ? `${name}.${extension}` : name;
    }

    return {
      folder: null,
      reading: true,
      sorting: { by: 'name', descending: false },
      filter: 0,
      rows: [],
      pickable: 0,
      selection: NOTHING,
      typed: null,
      name: request.name ?? '',
      replaces: null,
      problem: null,

      open: (path) => showRead(() => list(path)),

      up: async () => {
        const here = get().folder;
        const { parent } = here ?? {};
        if (!here || !parent) return;
        await showRead(() => list(parent), here.path);
      },

      select: (selection) => {
        const item = selection.picked.size === 1 ? get().rows[selection.cursor] : undefined;
        const named = request.kind === 'save' && item?.kind === 'file' ? { name: item.name } : {};
        set({ selection, replaces: null, problem: null, ...named });
      },

      enter: async (row) => {
        const item = get().rows[row];
        if (!item || row >= get().pickable) return;
        if (item.kind === 'folder') await get().open(item.path);
        else {
          get().select(pickOne(row));
          await get().confirm();
        }
      },

      sortBy: (by) => {
        const { sorting, filter } = get();
        rearrange({ by, descending: sorting.by === by ? !sorting.descending : by !== 'name' }, filter);
      },
      setFilter: (filter) => rearrange(get().sorting, filter),

      type: (typed) => set({ typed, problem: null }),

      complete: async (typed) => {
        const { before, folder, start } = piecesOfTypedPath(typed, get().folder?.path ?? request.folder);
        if (completed?.folder !== folder)
          completed = { folder, view: shell.listFolder(folder, request.files ? 'names' : 'some') };
        const view = await completed.view.catch(() => null);
        const items = sortItems(view?.items ?? [], { by: 'name', descending: false });
        return completionsOf(items, start, request).map((item) => ({
          item,
          text: before + item.name + (item.kind === 'folder' ? separatorOf(folder) : ''),
        }));
      },

      goToTyped: async () => {
        const { typed, folder } = get();
        if (typed === null) return true;
        const path = absoluteTypedPath(typed, folder?.path ?? request.folder);
        if (await get().open(path)) return true;
        // The path isn't a folder. It may be a file, or the name of a new one in an existing folder.
        const { problem } = get();
        const parent = await list(parentPath(path)).catch(() => null);
        const name = baseName(path);
        const item = parent?.items.find((candidate) => candidate.name === name);
        if (get().typed !== typed || !parent) return false;
        if (item?.kind === 'file' && request.files) {
          show(parent, item.path);
          if (request.kind === 'save') set({ name });
          return true;
        }
        if (!item && request.kind === 'save') {
          show(parent);
          set({ name });
          return true;
        }
        set({ problem: item || parent.unlisted > 0 ? problem : `There is no “${name}” in ${parent.path}.` });
        return false;
      },

      setName: (name) => set({ name, replaces: null, problem: null }),

      makeFolder: async (name) => {
        const here = get().folder;
        return here !== null && showRead(() => shell.makeFolder(here.path, name.trim()));
      },

      confirm: async () => {
        if (!(await get().goToTyped())) return;
        const { folder } = get();
        if (!folder) return;
        if (request.kind === 'save') {
          await save(folder);
          return;
        }
        const picked = pickedItems(get());
        const wanted = picked.filter(({ kind }) => (kind === 'folder' ? request.folders : request.files));
        const [only] = picked;
        if (wanted.length > 0) shell.answer(wanted.map(({ path }) => path));
        else if (only) await get().open(only.path);
        else if (request.folders) shell.answer([folder.path]);
      },

      cancel: () => shell.answer([]),
    };
  });
}
