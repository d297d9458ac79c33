import { Owner, type Stop } from '../../../shared/lifecycle';
import { fieldsOf, itemsOf, textOr } from '../../../shared/read';
import type { StillCurrent } from '../backend/turns';
import { isGoneFromDisk } from '../files/kindOnDisk';
import { pathKey } from '../folders/pathKey';
import { ProjectsStore } from '../projects/ProjectsStore';
import { saveSetting } from '../settings/keptSettings';
import {
  activeTabOf,
  type DocumentTab,
  EditorTabsStore,
  localPathOf,
  movedTab,
} from '../tabs/EditorTabsStore';
import { isTabKind, isWindowAddress } from '../tabs/tabKinds';

/** Tabs that were open in a folder when it was closed. */
interface WorkbenchSession {
  /** Open documents, without the `data` of their tabs and without the tabs of sub-agents. */
  readonly editor: { readonly tabs: readonly DocumentTab[]; readonly activeTabId: string | null };
  readonly chats: { readonly ids: readonly string[]; readonly activeId: string | null };
}

const SAVE_DELAY_MS = 250;
/**
 * Time in ms after which a document that has come to the front, or a restored chat, counts as harmless. A frozen
 * page runs no timers, so what froze it stays noted, and the folder opens without it the next time.
 */
const PROVEN_MS = 5000;

interface Binding {
  readonly path: string;
  readonly projectId: string;
  /** Last saved session as JSON, so that an unchanged one isn't saved again. */
  written: string;
}

let binding: Binding | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Ids of the document and the chat in front, as long as they may freeze the page. */
const unproven: { document: string | null; chat: string | null } = { document: null, chat: null };
/** Folder whose tabs are shown. Unlike the binding, it is known before the first tab is restored. */
let shownPath: string | null = null;
/** Resolves when the session of the shown folder no longer contains what froze or crashed the page. */
let cleaned: Promise<unknown> = Promise.resolve();

const keyOf = (path: string): string => `workbench:session:${encodeURIComponent(pathKey(path))}`;
const unprovenKeyOf = (path: string): string => `workbench:unproven:${encodeURIComponent(pathKey(path))}`;

/** Saves the session whenever the tabs change. Called once when the page starts. */
export function persistWorkbenchSession(): Stop {
  const owner = new Owner('workbench session');
  owner.own(
    ProjectsStore.subscribe((now, before) => {
      const changed =
        now.chatTabs !== before.chatTabs ||
        now.activeTabKey !== before.activeTabKey ||
        now.tabsProjectId !== before.tabsProjectId;
      if (changed) saveSoon();
    }),
  );
  owner.own(
    EditorTabsStore.subscribe((now, before) => {
      if (now.tabs === before.tabs && now.activeTabId === before.activeTabId) return;
      const tabId = activeTabOf(now)?.id;
      if (tabId !== activeTabOf(before)?.id) noteInFront('document', tabId ?? null);
      saveSoon();
    }),
  );
  window.addEventListener('pagehide', leaveInOrder);
  owner.own(() => {
    window.removeEventListener('pagehide', leaveInOrder);
    clearTimeout(timer);
  });
  return owner.end;
}

/** Saves changes of the tabs for this folder from now on. */
export function bindWorkbenchSession(path: string, projectId: string): void {
  binding = { path, projectId, written: '' };
}

/** Saves the session and stops following its changes. */
export function unbindWorkbenchSession(): void {
  leaveInOrder();
  binding = null;
  shownPath = null;
}

export function forgetWorkbenchSession(path: string): void {
  for (const key of [keyOf(path), unprovenKeyOf(path)]) forget(key);
}

function forget(key: string): void {
  dolva.store.delete(key).catch((error: unknown) => {
    console.error('The tabs of a folder could not be forgotten', error);
  });
}

/** Copies the session of a moved folder to its new path, and updates the paths of its documents. */
export async function moveWorkbenchSession(from: string, to: string): Promise<void> {
  const { editor, chats } = await read(from);
  const ids = new Map<string | null, string>();
  const tabs = editor.tabs.map((tab) => {
    const moved = movedTab(tab, from, to);
    ids.set(tab.id, moved.id);
    return moved;
  });
  const activeTabId = ids.get(editor.activeTabId) ?? null;
  saveSetting(keyOf(to), { editor: { tabs, activeTabId }, chats } satisfies WorkbenchSession);
}

/**
 * Opens the documents of a folder again, except for deleted ones and the one that froze or crashed the page.
 * Called before `restoreChatTabsFor`.
 */
export async function restoreEditorTabs(path: string, stillCurrent: StillCurrent): Promise<void> {
  shownPath = path;
  const session = readWithoutUnproven(path);
  cleaned = session;
  const { tabs, activeTabId } = (await session).editor;
  const areGone = await Promise.all(
    tabs.map(async (tab) => localPathOf(tab) !== null && isGoneFromDisk(tab.src ?? '')),
  );
  const kept = tabs.filter((_, at) => !areGone[at]);
  if (!stillCurrent() || kept.length === 0) return;
  EditorTabsStore.getState().restoreTabs(kept, activeTabId);
}

export async function restoreChatTabsFor(
  path: string,
  projectId: string,
  stillCurrent: StillCurrent,
): Promise<void> {
  await cleaned;
  const session = await read(path);
  if (!stillCurrent()) return;
  const { chatTabs, tabsProjectId, chatsByProject, restoreChatTabs } = ProjectsStore.getState();
  // After a folder was moved or linked again, the user continues in the active chat.
  if (tabsProjectId === projectId && chatTabs.length > 0) return;
  const known = new Set(chatsByProject[projectId]?.map(({ id }) => id));
  const ids = session.chats.ids.filter((id) => known.has(id));
  const { activeId } = session.chats;
  const inFront = activeId !== null && ids.includes(activeId) ? activeId : null;
  noteInFront('chat', inFront);
  restoreChatTabs(projectId, ids, inFront);
}

/** Notes at once what has come to the front, and takes the note back if the page still runs a while later. */
function noteInFront(kind: keyof typeof unproven, id: string | null): void {
  unproven[kind] = id;
  if (shownPath !== null) saveSetting(unprovenKeyOf(shownPath), Object.values(unproven));
  if (id !== null) setTimeout(() => unproven[kind] === id && noteInFront(kind, null), PROVEN_MS);
}

/** Called when the page or the folder is closed as usual, so that all tabs can be restored. */
function leaveInOrder(): void {
  if (shownPath !== null) forget(unprovenKeyOf(shownPath));
  saveAgain();
}

/** Removes what froze or crashed the page from the session of a folder, and returns the rest. */
async function readWithoutUnproven(path: string): Promise<WorkbenchSession> {
  const noted: unknown = await dolva.store.get(unprovenKeyOf(path)).catch(() => null);
  const suspects = new Set(itemsOf(noted));
  const { editor, chats } = await read(path);
  if (suspects.size === 0) return { editor, chats };
  const rest: WorkbenchSession = {
    editor: { ...editor, tabs: editor.tabs.filter(({ id }) => !suspects.has(id)) },
    chats: { ...chats, ids: chats.ids.filter((id) => !suspects.has(id)) },
  };
  saveSetting(keyOf(path), rest);
  return rest;
}

function saveSoon(): void {
  if (!binding) return;
  clearTimeout(timer);
  timer = setTimeout(save, SAVE_DELAY_MS);
}

/**
 * Saves the session even if it hasn't changed, because another window with the same folder may have saved its
 * own. Next time, the folder opens with the tabs of the window that has left it last.
 */
function saveAgain(): void {
  if (binding) binding.written = '';
  save();
}

function save(): void {
  clearTimeout(timer);
  const session = binding && snapshotOf(binding.projectId);
  if (!binding || !session) return;
  const text = JSON.stringify(session);
  if (text === binding.written) return;
  binding.written = text;
  saveSetting(keyOf(binding.path), session);
}

/** Returns the current session, or null while the chat tabs belong to another project. */
function snapshotOf(projectId: string): WorkbenchSession | null {
  const { chatTabs, activeTabKey, tabsProjectId } = ProjectsStore.getState();
  if (tabsProjectId !== projectId) return null;
  const editor = EditorTabsStore.getState();
  const tabs = editor.tabs
    .filter(({ kind, src }) => kind !== 'subagent' && !isWindowAddress(src ?? ''))
    .map(({ data: _data, ...tab }) => tab);
  return {
    editor: { tabs, activeTabId: tabs.find(({ id }) => id === editor.activeTabId)?.id ?? null },
    chats: {
      ids: chatTabs.flatMap(({ chatId }) => chatId ?? []),
      activeId: chatTabs.find(({ key }) => key === activeTabKey)?.chatId ?? null,
    },
  };
}

async function read(path: string): Promise<WorkbenchSession> {
  const stored: unknown = await dolva.store.get(keyOf(path)).catch(() => null);
  const { editor, chats } = fieldsOf(stored);
  const { tabs, activeTabId } = fieldsOf(editor);
  const { ids, activeId } = fieldsOf(chats);
  return {
    editor: {
      tabs: itemsOf(tabs).flatMap((tab) => storedTab(tab) ?? []),
      activeTabId: textOr(activeTabId, null),
    },
    chats: {
      ids: [...new Set(itemsOf(ids).filter((id) => typeof id === 'string'))],
      activeId: textOr(activeId, null),
    },
  };
}

function storedTab(value: unknown): DocumentTab | null {
  const { id, title, kind, src } = fieldsOf(value);
  const isWhole =
    typeof id === 'string' && typeof title === 'string' && typeof src === 'string' && src !== '';
  return isWhole && isTabKind(kind) && kind !== 'subagent' ? { id, title, kind, src } : null;
}
