import { isRecord } from '../../../shared/isRecord';
import type { Stop } from '../../../shared/lifecycle';
import type { StillCurrent } from '../backend/turns';
import { pathKey } from '../folders/pathKey';
import { ProjectsStore } from '../projects/ProjectsStore';
import { saveSetting } from '../settings/storedRecord';

/** What was open in a folder when it was left. */
interface WorkbenchSession {
  /** Document tabs, without what their viewers keep. */
  readonly editor: { readonly tabs: readonly unknown[]; readonly activeTabId: string | null };
  readonly chats: { readonly ids: readonly string[]; readonly activeId: string | null };
}

const SAVE_DELAY_MS = 250;

interface Binding {
  readonly path: string;
  readonly projectId: string;
  /** The last record written, so that an unchanged one isn't written again. */
  written: string;
}

let binding: Binding | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

const keyOf = (path: string): string => `workbench:session:${encodeURIComponent(pathKey(path))}`;

/** Follows the tabs until it is stopped; called once at the page's start. */
export function persistWorkbenchSession(): Stop {
  const unfollow = ProjectsStore.subscribe((now, before) => {
    const changed =
      now.chatTabs !== before.chatTabs ||
      now.activeTabKey !== before.activeTabKey ||
      now.tabsProjectId !== before.tabsProjectId;
    if (!changed || !binding) return;
    clearTimeout(timer);
    timer = setTimeout(save, SAVE_DELAY_MS);
  });
  window.addEventListener('pagehide', save);
  return () => {
    unfollow();
    window.removeEventListener('pagehide', save);
    clearTimeout(timer);
  };
}

/** From here on, changes of the tabs are saved for this folder. */
export function bindWorkbenchSession(path: string, projectId: string): void {
  binding = { path, projectId, written: '' };
}

/** Saves what is waiting, then stops. */
export function unbindWorkbenchSession(): void {
  save();
  binding = null;
}

export function forgetWorkbenchSession(path: string): void {
  dolva.store.delete(keyOf(path)).catch((error: unknown) => {
    console.error('The tabs of a folder could not be forgotten', error);
  });
}

export async function restoreChatTabsFor(
  path: string,
  projectId: string,
  stillCurrent: StillCurrent,
): Promise<void> {
  const session = await read(path);
  if (!stillCurrent()) return;
  const { chatTabs, tabsProjectId, chatsByProject, beginNewChat, restoreChatTabs } = ProjectsStore.getState();
  if (tabsProjectId === projectId && chatTabs.length > 0) {
    beginNewChat(projectId);
    return;
  }
  const known = new Set(chatsByProject[projectId]?.map(({ id }) => id));
  const ids = session.chats.ids.filter((id) => known.has(id));
  const { activeId } = session.chats;
  restoreChatTabs(projectId, ids, activeId !== null && ids.includes(activeId) ? activeId : null);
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

/** Null while the chat tabs belong to another project. */
function snapshotOf(projectId: string): WorkbenchSession | null {
  const { chatTabs, activeTabKey, tabsProjectId } = ProjectsStore.getState();
  if (tabsProjectId !== projectId) return null;
  return {
    editor: { tabs: [], activeTabId: null },
    chats: {
      ids: chatTabs.flatMap(({ chatId }) => chatId ?? []),
      activeId: chatTabs.find(({ key }) => key === activeTabKey)?.chatId ?? null,
    },
  };
}

async function read(path: string): Promise<Pick<WorkbenchSession, 'chats'>> {
  const stored: unknown = await dolva.store.get(keyOf(path)).catch(() => null);
  const chats = isRecord(stored) && isRecord(stored.chats) ? stored.chats : {};
  const ids = Array.isArray(chats.ids) ? chats.ids.filter((id) => typeof id === 'string') : [];
  return {
    chats: { ids: [...new Set(ids)], activeId: typeof chats.activeId === 'string' ? chats.activeId : null },
  };
}
