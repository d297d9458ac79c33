/** Tab of the chat panel: an existing chat, or a draft that the service doesn't know yet. */
export interface ChatTabEntry {
  /** `chat:<id>` or `draft:<id>`. */
  readonly key: string;
  /** Null for a draft. */
  readonly chatId: string | null;
  /** Whether the draft contains text. */
  readonly dirty: boolean;
}

/** Whether this is the key of a draft, under which its message is also stored. */
export function isDraftKey(key: string): boolean {
  return key.startsWith('draft:');
}

/** Chat tabs of one project. The functions below return a new state and never modify the given one. */
export interface ChatTabs {
  readonly projectId: string | null;
  readonly tabs: readonly ChatTabEntry[];
  readonly activeKey: string | null;
}

/** Creates a draft with a unique key. */
export type MakeDraft = () => ChatTabEntry;

export const NO_CHAT_TABS: ChatTabs = { projectId: null, tabs: [], activeKey: null };

export function activeTab({ tabs, activeKey }: ChatTabs): ChatTabEntry | null {
  return tabs.find((tab) => tab.key === activeKey) ?? null;
}

export function openChat(state: ChatTabs, projectId: string, chatId: string): ChatTabs {
  const own = tabsOf(state, projectId);
  const opened = chatTab(chatId);
  if (own.tabs.some((tab) => tab.key === opened.key)) return { ...own, activeKey: opened.key };
  const active = activeTab(own);
  const tabs =
    active && isCleanDraft(active) ? replaced(own.tabs, active.key, opened) : [...own.tabs, opened];
  return { ...own, tabs, activeKey: opened.key };
}

export function beginDraft(state: ChatTabs, projectId: string, makeDraft: MakeDraft): ChatTabs {
  const own = tabsOf(state, projectId);
  const active = activeTab(own);
  if (active && isCleanDraft(active)) return own;
  const clean = own.tabs.find(isCleanDraft);
  return clean ? { ...own, activeKey: clean.key } : withDraft(own, makeDraft);
}

export function restoreChats(
  projectId: string,
  chatIds: readonly string[],
  activeChatId: string | null,
  makeDraft: MakeDraft,
): ChatTabs {
  const restored = { projectId, tabs: chatIds.map(chatTab), activeKey: null };
  if (activeChatId === null || !chatIds.includes(activeChatId)) return withDraft(restored, makeDraft);
  return { ...restored, activeKey: chatTab(activeChatId).key };
}

/**
 * Adds a tab for an earlier draft with text. It replaces the active tab if that is an empty draft; otherwise
 * it is added in the background.
 */
export function restoreDraft(state: ChatTabs, projectId: string, key: string): ChatTabs {
  const own = tabsOf(state, projectId);
  if (own.tabs.some((tab) => tab.key === key)) return own;
  const draft: ChatTabEntry = { key, chatId: null, dirty: true };
  const active = activeTab(own);
  if (active && !isCleanDraft(active)) return { ...own, tabs: [...own.tabs, draft] };
  return {
    ...own,
    tabs: active ? replaced(own.tabs, active.key, draft) : [...own.tabs, draft],
    activeKey: key,
  };
}

export function ensureTab(state: ChatTabs, projectId: string, makeDraft: MakeDraft): ChatTabs {
  const own = state.projectId === projectId && state.tabs.length > 0;
  return own ? state : beginDraft(state, projectId, makeDraft);
}

export function activateTab(state: ChatTabs, key: string): ChatTabs {
  return state.tabs.some((tab) => tab.key === key) ? { ...state, activeKey: key } : state;
}

/**
 * Closes a tab. If it was active, the tab to its right becomes active. A project always keeps at least one
 * tab.
 */
export function closeTab(state: ChatTabs, key: string, makeDraft: MakeDraft): ChatTabs {
  const place = state.tabs.findIndex((tab) => tab.key === key);
  if (place < 0) return state;
  const tabs = state.tabs.filter((tab) => tab.key !== key);
  if (tabs.length === 0) {
    return state.projectId === null
      ? NO_CHAT_TABS
      : withDraft({ ...state, tabs, activeKey: null }, makeDraft);
  }
  if (state.activeKey !== key) return { ...state, tabs };
  return { ...state, tabs, activeKey: (tabs[place] ?? tabs.at(-1))?.key ?? null };
}

export function closeChat(state: ChatTabs, chatId: string, makeDraft: MakeDraft): ChatTabs {
  return closeTab(state, chatTab(chatId).key, makeDraft);
}

/** Replaces a draft by the chat that was created with its first message. */
export function convertDraft(state: ChatTabs, key: string, chatId: string): ChatTabs {
  const draft = state.tabs.find((tab) => tab.key === key);
  if (!draft || draft.chatId !== null) return state;
  const chat = chatTab(chatId);
  const open = state.tabs.some((tab) => tab.key === chat.key);
  return {
    ...state,
    tabs: open ? state.tabs.filter((tab) => tab.key !== key) : replaced(state.tabs, key, chat),
    activeKey: state.activeKey === key ? chat.key : state.activeKey,
  };
}

export function markDraft(
  tabs: readonly ChatTabEntry[],
  key: string,
  dirty: boolean,
): readonly ChatTabEntry[] {
  return tabs.map((tab) => (tab.key === key && tab.chatId === null ? { ...tab, dirty } : tab));
}

function tabsOf(state: ChatTabs, projectId: string): ChatTabs {
  return state.projectId === projectId ? state : { ...NO_CHAT_TABS, projectId };
}

function chatTab(chatId: string): ChatTabEntry {
  return { key: `chat:${chatId}`, chatId, dirty: false };
}

function isCleanDraft(tab: ChatTabEntry): boolean {
  return tab.chatId === null && !tab.dirty;
}

function withDraft(state: ChatTabs, makeDraft: MakeDraft): ChatTabs {
  const draft = makeDraft();
  return { ...state, tabs: [...state.tabs, draft], activeKey: draft.key };
}

function replaced(tabs: readonly ChatTabEntry[], key: string, by: ChatTabEntry): readonly ChatTabEntry[] {
  return tabs.map((tab) => (tab.key === key ? by : tab));
}
