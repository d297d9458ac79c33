import { Owner, type Stop } from '../../../shared/lifecycle';
import { fieldsOf, itemsOf, textOr } from '../../../shared/read';
import type { StillCurrent } from '../backend/turns';
import { isGoneFromDisk } from '../files/kindOnDisk';
import { pathKey } from '../folders/pathKey';
import { type ProjectsData, ProjectsStore } from '../projects/ProjectsStore';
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
 * Time in ms after which a document or chat in front counts as harmless if the app ends without a sign that the
 * page failed. A frozen page runs no timers, so one that freezes the page never gets there.
 */
const PROVEN_MS = 5000;
/**
 * The same time for documents and chats that are restored after a crash or freeze. It is longer, because a file
 * that freezes the page only after a slow download would otherwise do so each time the folder is opened.
 */
const PROVEN_AFTER_CRASH_MS = 60_000;

interface Binding {
  readonly path: string;
  readonly projectId: string;
  /** Last saved session as JSON, so that an unchanged one isn't saved again. */
  written: string;
}

let binding: Binding | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/** The document or the chat that is visible. */
interface Front {
  id: string | null;
  /** Time in ms at which it came to the front. */
  since: number;
  timer?: ReturnType<typeof setTimeout>;
}
const fronts: { readonly document: Front; readonly chat: Front } = {
  document: { id: null, since: 0 },
  chat: { id: null, since: 0 },
};
/** Ids of visible documents and chats that may still freeze the page. */
const unproven = new Set<string>();
/** Folder whose tabs are shown. Unlike the binding, it is known before the first tab is restored. */
let shownPath: string | null = null;
/** Resolves when the session of the shown folder no longer contains what froze or crashed the page. */
let cleaned: Promise<unknown> = Promise.resolve();
/** Whether the shown folder wasn't closed as usual the last time. */
let hadCrashed = false;

const keyOf = (path: string): string => `workbench:session:${encodeURIComponent(pathKey(path))}`;
const unprovenKeyOf = (path: string): string => `workbench:unproven:${encodeURIComponent(pathKey(path))}`;
/** Key under which the core saves what was in front when the page froze or crashed. */
const failedKeyOf = (path: string): string => `workbench:failed:${encodeURIComponent(pathKey(path))}`;

/** Saves the session whenever the tabs change. Called once when the page starts. */
export function persistWorkbenchSession(): Stop {
  const owner = new Owner('workbench session');
  owner.own(
    ProjectsStore.subscribe((now, before) => {
      const changed =
        now.chatTabs !== before.chatTabs ||
        now.activeTabKey !== before.activeTabKey ||
        now.tabsProjectId !== before.tabsProjectId;
      if (!changed) return;
      bringToFront('chat', activeChatOf(now)?.chatId ?? null);
      // The user has just written the first message of this chat.
      if (isDraftSent(now, before)) prove('chat');
      saveSoon();
    }),
  );
  owner.own(
    EditorTabsStore.subscribe((now, before) => {
      if (now.tabs === before.tabs && now.activeTabId === before.activeTabId) return;
      bringToFront('document', activeTabOf(now)?.id ?? null);
      saveSoon();
    }),
  );
  window.addEventListener('pagehide', leaveInOrder);
  owner.own(() => {
    window.removeEventListener('pagehide', leaveInOrder);
    clearTimeout(timer);
    for (const front of Object.values(fronts)) clearTimeout(front.timer);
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
  for (const key of [keyOf(path), unprovenKeyOf(path), failedKeyOf(path)]) forget(key);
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
  if (hadCrashed) proveLater('document', PROVEN_AFTER_CRASH_MS);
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
  restoreChatTabs(projectId, ids, activeId !== null && ids.includes(activeId) ? activeId : null);
  if (hadCrashed) proveLater('chat', PROVEN_AFTER_CRASH_MS);
}

/**
 * Records at once that a document or chat has come to the front. If the page freezes or crashes now, the folder
 * opens without it, because it would freeze the page again.
 */
function bringToFront(kind: keyof typeof fronts, id: string | null): void {
  const front = fronts[kind];
  if (front.id === id) return;
  for (const shown of Object.values(fronts)) {
    // The page still responds, so what has been in front for a while isn't to blame for what happens next.
    const isHarmless = shown === front || Date.now() - shown.since > PROVEN_MS;
    if (shown.id !== null && isHarmless) unproven.delete(shown.id);
  }
  front.id = id;
  front.since = Date.now();
  if (id !== null) unproven.add(id);
  saveUnproven();
  proveLater(kind, PROVEN_MS);
}

function proveLater(kind: keyof typeof fronts, delay: number): void {
  const front = fronts[kind];
  clearTimeout(front.timer);
  front.timer = setTimeout(() => prove(kind), delay);
}

function prove(kind: keyof typeof fronts): void {
  const { id } = fronts[kind];
  if (id !== null && unproven.delete(id)) saveUnproven();
}

function saveUnproven(): void {
  if (shownPath === null) return;
  saveSetting(unprovenKeyOf(shownPath), [...unproven]);
  // What has just come to the front is more likely to blame than what has been there for a while.
  const suspects = unproven.size > 0 ? [...unproven] : Object.values(fronts).flatMap(({ id }) => id ?? []);
  dolva.store.setOnFailure(failedKeyOf(shownPath), suspects);
}

const activeChatOf = ({ chatTabs, activeTabKey }: ProjectsData) =>
  chatTabs.find(({ key }) => key === activeTabKey);

/** Whether the active draft became a chat. Opening another chat replaces only an empty draft. */
function isDraftSent(now: ProjectsData, before: ProjectsData): boolean {
  const draft = activeChatOf(before);
  return (
    draft?.chatId === null &&
    draft.dirty &&
    now.chatTabs.length === before.chatTabs.length &&
    !now.chatTabs.some(({ key }) => key === draft.key)
  );
}

/** Called when the page or the folder is closed as usual, so that all tabs can be restored. */
function leaveInOrder(): void {
  unproven.clear();
  if (shownPath !== null) {
    forget(unprovenKeyOf(shownPath));
    dolva.store.setOnFailure(failedKeyOf(shownPath), null);
  }
  saveAgain();
}

/** Removes what froze or crashed the page from the session of a folder, and returns the rest. */
async function readWithoutUnproven(path: string): Promise<WorkbenchSession> {
  const keys = [unprovenKeyOf(path), failedKeyOf(path)];
  const left = await Promise.all(keys.map((key) => dolva.store.get(key).catch(() => null)));
  hadCrashed = left.some((ids) => ids !== null);
  const suspects = new Set(left.flatMap(itemsOf));
  const { editor, chats } = await read(path);
  forget(failedKeyOf(path));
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
