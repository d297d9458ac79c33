import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { Notice } from '../../../shared/lifecycle';
import { fileNameOf } from '../../kit/text/text';
import { onSignOut } from '../auth/resetAllStores';
import { Turns } from '../backend/turns';
import { isInsidePath, samePath, withoutTrailingSeparators } from '../files/paths';
import { pathKey } from '../folders/pathKey';
import { isHttpUrl, isWindowAddress, type TabKind } from './tabKinds';

/** Open document in the tab bar. */
export interface DocumentTab {
  /** Unique id, for example from `fileTabId`. */
  readonly id: string;
  readonly title: string;
  readonly kind: TabKind;
  /** Absolute path or URL. Tabs of sub-agents have none. */
  readonly src?: string;
  /** Additional input for the viewer, such as the elements to select. */
  readonly data?: Readonly<Record<string, unknown>>;
}

export interface EditorTabsData {
  /** Open tabs in display order. */
  readonly tabs: readonly DocumentTab[];
  readonly activeTabId: string | null;
  /** Version numbers that increase whenever a file must be read again. Keyed by the `pathKey` of its path. */
  readonly fileVersion: Readonly<Record<string, number>>;
  /** Ids of tabs whose file doesn't exist at the moment. */
  readonly missing: Readonly<Record<string, true>>;
}

export interface EditorTabs extends EditorTabsData {
  /** Opens a tab, or updates the one with the same id. The tab becomes active in both cases. */
  openTab(tab: DocumentTab): void;
  /** Restores tabs and places them before those that are already open. */
  restoreTabs(tabs: readonly DocumentTab[], activeId: string | null): void;
  closeTab(id: string): void;
  setActive(id: string): void;
  /** Closes the documents at or below a path. */
  closeByPrefix(path: string): void;
  /** Updates the tabs of a file or folder that was moved or renamed. */
  renamePrefix(from: string, to: string): void;
  /** Makes the viewers of a changed file read it again. */
  bump(path: string): void;
  setMissing(id: string, missing: boolean): void;
  retitle(id: string, title: string): void;
  reset(): void;
}

const EMPTY: EditorTabsData = { tabs: [], activeTabId: null, fileVersion: {}, missing: {} };

export function fileTabId(src: string): string {
  return `deliverable:${isHttpUrl(src) ? src : pathKey(src)}`;
}

function isLocalTab({ kind, src }: DocumentTab): boolean {
  return kind !== 'subagent' && src !== undefined && !isHttpUrl(src) && !isWindowAddress(src);
}

/** Returns the path of the tab's file, or null for web pages and sub-agents. */
export function localPathOf(tab: DocumentTab): string | null {
  return isLocalTab(tab) ? (tab.src ?? null) : null;
}

/** Returns the visible tab. */
export function activeTabOf({ tabs, activeTabId }: EditorTabsData): DocumentTab | undefined {
  return tabs.find(({ id }) => id === activeTabId) ?? tabs.at(-1);
}

/** Returns the files of all tabs, starting with the visible one. */
export function openFilesOf(data: EditorTabsData): readonly string[] {
  const shown = activeTabOf(data);
  const tabs = shown ? [shown, ...data.tabs.filter((tab) => tab !== shown)] : [];
  return tabs.flatMap((tab) => localPathOf(tab) ?? []);
}

/**
 * Each open folder has its own turn, so that a file that is still being searched for doesn't open in the next
 * folder.
 */
export const tabSets = new Turns();

/** Emitted when the id of a tab changes, so that data stored under the old id can be moved. */
export const tabRenamed = new Notice<[from: string, to: string]>();

/** Emitted when a file or folder was moved or renamed in the explorer of any window. */
export const pathMoved = new Notice<[from: string, to: string]>();

/** Returns the path of the tab's file if it is at or below a folder, or else null. */
function pathUnder(tab: DocumentTab, folder: string): string | null {
  const path = localPathOf(tab);
  if (path === null) return null;
  const key = pathKey(path);
  const folderKey = pathKey(folder);
  return samePath(folderKey, key) || isInsidePath(folderKey, key) ? path : null;
}

/** Splits a path before its separators, so that the parts can be joined again. */
const partsOf = (path: string) => path.split(/(?=[\\/])/);

/** Returns the tab as it is after a file or folder was moved. Tabs of other files are returned unchanged. */
export function movedTab(tab: DocumentTab, from: string, to: string): DocumentTab {
  const path = pathUnder(tab, from);
  if (path === null) return tab;
  // Counts folders, because two spellings of the same folder can have different lengths on macOS.
  const depth = partsOf(from).length;
  const src = to + partsOf(path).slice(depth).join('');
  const title = tab.title === fileNameOf(path) ? fileNameOf(src) : tab.title;
  return { ...tab, id: fileTabId(src), src, title };
}

/** Returns the open documents at or below a path. */
export const tabsUnder = (folder: string): readonly DocumentTab[] =>
  EditorTabsStore.getState().tabs.filter((tab) => pathUnder(tab, folder) !== null);

/** Returns an open tab after it was opened again. An open web page keeps the title that it has set itself. */
function reopened(open: DocumentTab, tab: DocumentTab): DocumentTab {
  return { ...open, ...tab, title: tab.kind === 'url' ? open.title : tab.title };
}

function without(missing: EditorTabsData['missing'], gone: ReadonlySet<string>): EditorTabsData['missing'] {
  return Object.fromEntries(Object.entries(missing).filter(([id]) => !gone.has(id)));
}

export const EditorTabsStore = createStore<EditorTabs>()((set, get) => ({
  ...EMPTY,

  openTab: (tab) =>
    set(({ tabs }) => {
      const isOpen = tabs.some(({ id }) => id === tab.id);
      return {
        tabs: isOpen ? tabs.map((open) => (open.id === tab.id ? reopened(open, tab) : open)) : [...tabs, tab],
        activeTabId: tab.id,
      };
    }),

  restoreTabs: (restored, activeId) =>
    set(({ tabs, activeTabId }) => {
      const open = new Set(tabs.map(({ id }) => id));
      const all = [...restored.filter(({ id }) => !open.has(id)), ...tabs];
      const wanted = all.some(({ id }) => id === activeId) ? activeId : (all.at(-1)?.id ?? null);
      return { tabs: all, activeTabId: activeTabId ?? wanted };
    }),

  closeTab: (id) =>
    set(({ tabs, activeTabId, missing }) => {
      const at = tabs.findIndex((tab) => tab.id === id);
      if (at < 0) return {};
      return {
        tabs: tabs.toSpliced(at, 1),
        missing: without(missing, new Set([id])),
        activeTabId: activeTabId === id ? (neighbourOf(id, tabs)?.id ?? null) : activeTabId,
      };
    }),

  setActive: (id) => {
    if (get().tabs.some((tab) => tab.id === id)) set({ activeTabId: id });
  },

  closeByPrefix: (path) =>
    set(({ tabs, activeTabId, missing }) => {
      const gone = new Set(tabs.filter((tab) => pathUnder(tab, path) !== null).map(({ id }) => id));
      if (gone.size === 0) return {};
      const left = tabs.filter(({ id }) => !gone.has(id));
      return {
        tabs: left,
        missing: without(missing, gone),
        activeTabId: activeTabId !== null && gone.has(activeTabId) ? (left.at(-1)?.id ?? null) : activeTabId,
      };
    }),

  renamePrefix(from, to) {
    const { tabs, activeTabId, missing } = get();
    const oldRoot = withoutTrailingSeparators(from);
    const newRoot = withoutTrailingSeparators(to);
    const newIds = new Map<string, string>();
    const renamed = tabs.map((tab) => {
      const moved = movedTab(tab, oldRoot, newRoot);
      if (moved !== tab) newIds.set(tab.id, moved.id);
      return moved;
    });
    for (const [old, id] of newIds) if (old !== id) tabRenamed.emit(old, id);
    // The editors have stored their unsent changes during the event above, so that these can be moved now.
    dolva.unsent.move(pathKey(oldRoot), pathKey(newRoot));
    pathMoved.emit(oldRoot, newRoot);
    if (newIds.size === 0) return;
    // A moved file replaces the one at its new path, so the tab of the replaced file is closed.
    const taken = new Set(newIds.values());
    const replaced = new Set(tabs.map(({ id }) => id).filter((id) => taken.has(id) && !newIds.has(id)));
    set({
      tabs: renamed.filter((tab, at) => tabs[at] !== tab || !replaced.has(tab.id)),
      missing: Object.fromEntries(
        Object.entries(without(missing, replaced)).map(([id, flag]) => [newIds.get(id) ?? id, flag]),
      ),
      activeTabId: activeTabId === null ? null : (newIds.get(activeTabId) ?? activeTabId),
    });
  },

  bump: (path) =>
    set(({ fileVersion }) => {
      const key = pathKey(path);
      return { fileVersion: { ...fileVersion, [key]: (fileVersion[key] ?? 0) + 1 } };
    }),

  setMissing(id, flag) {
    const { tabs, missing } = get();
    // The tab may have been closed during the check.
    if (id in missing === flag || !tabs.some((tab) => tab.id === id)) return;
    set({ missing: flag ? { ...missing, [id]: true } : without(missing, new Set([id])) });
  },

  retitle(id, title) {
    const { tabs } = get();
    if (!tabs.some((tab) => tab.id === id && tab.title !== title)) return;
    set({ tabs: tabs.map((tab) => (tab.id === id ? { ...tab, title } : tab)) });
  },

  reset: () => {
    tabSets.next();
    set(EMPTY);
  },
}));

/** Returns the current version number of a tab's file. */
export function fileVersionOf({ src = '' }: DocumentTab, { fileVersion }: EditorTabsData): number {
  return fileVersion[pathKey(src)] ?? 0;
}

/** Returns the tab that is shown after another one was closed: the next one, or else the one before it. */
export function neighbourOf(id: string, tabs: readonly DocumentTab[]): DocumentTab | undefined {
  const at = tabs.findIndex((tab) => tab.id === id);
  return tabs[at + 1] ?? tabs[at - 1];
}

export function useFileVersion(tab: DocumentTab): number {
  return useStore(EditorTabsStore, (state) => fileVersionOf(tab, state));
}

onSignOut('editorTabs', () => EditorTabsStore.getState().reset());
