import { createStore } from 'zustand/vanilla';
import { Notice } from '../../../shared/lifecycle';
import type {
  ChatSummary,
  ProjectDetail,
  ProjectSource,
  ProjectSummary,
} from '../../../shared/protocol/rest';
import { onSignOut } from '../auth/resetAllStores';
import { backendApi } from '../backend/api';
import type { ChatPatch, LocalSource, ProjectPatch } from '../backend/apiRecords';
import { isRefusal } from '../backend/client';
import { sharedLoad } from '../backend/sharedLoad';
import { Turns } from '../backend/turns';
import { AppInfoStore } from '../info/AppInfoStore';
import {
  activateTab,
  activeTab,
  beginDraft,
  type ChatTabEntry,
  type ChatTabs,
  closeChat,
  closeTab,
  convertDraft,
  ensureTab,
  markDraft,
  NO_CHAT_TABS,
  openChat,
  restoreChats,
  restoreDraft,
} from './chatTabs';
import { type ById, changeChat, changeDetail, changeProject, projectOfChat, without } from './projectRecords';

export interface ProjectsData {
  readonly projects: readonly ProjectSummary[];
  readonly details: ById<ProjectDetail>;
  /** Paths of the sources that were chosen on this computer, according to the core. */
  readonly chosenPaths: ById<readonly string[]>;
  readonly chatsByProject: ById<readonly ChatSummary[]>;
  /** Whether the list of projects has been loaded at least once. */
  readonly loaded: boolean;
  readonly selectedProjectId: string | null;
  /** Null while a draft is active. */
  readonly selectedChatId: string | null;
  readonly chatTabs: readonly ChatTabEntry[];
  readonly activeTabKey: string | null;
  readonly tabsProjectId: string | null;
}

export type ProjectReading =
  | { readonly kind: 'loaded'; readonly detail: ProjectDetail }
  | { readonly kind: 'gone' }
  | { readonly kind: 'failed'; readonly error: unknown };

export interface Projects extends ProjectsData {
  /**
   * Loads the projects, with several retries. `loaded` shows whether this succeeded. `restart` cancels a
   * request that is still waiting.
   */
  load(restart?: boolean): Promise<void>;
  /** Returns null if the project was deleted or can't be loaded now. */
  loadProject(id: string): Promise<ProjectDetail | null>;
  /** Loads a project like `loadProject`, but distinguishes deleted projects from failed requests. */
  readProject(id: string): Promise<ProjectReading>;
  loadChats(projectId: string): Promise<readonly ChatSummary[]>;
  reset(): void;

  createProject(body: { readonly name: string }): Promise<ProjectSummary>;
  updateProject(id: string, patch: ProjectPatch): Promise<void>;
  deleteProject(id: string): Promise<void>;
  /** Removes a project that the service reports as deleted or no longer shared. */
  removeProjectLocally(id: string): void;
  defaultProjectId(): string | null;
  bumpProjectCost(id: string, amount: number | null | undefined): void;

  /**
   * Returns the sources that the service lists for this computer. Other members of the project may have added
   * some of them, so only `localSources` give access.
   */
  listedSources(id: string): readonly ProjectSource[];
  /** Returns the sources of the project that were chosen on this computer. */
  localSources(id: string): readonly ProjectSource[];
  localRoots(id: string): readonly string[];
  setSources(id: string, sources: readonly LocalSource[]): Promise<void>;
  /** Sends the list of files in the local sources to the service. */
  reindex(id: string): Promise<void>;

  createChat(projectId: string, body?: ChatPatch): Promise<ChatSummary>;
  /**
   * Changes a chat immediately, before the service responds. If the request fails, only the old name is
   * restored. Returns null for a chat that isn't listed.
   */
  patchChat(id: string, patch: ChatPatch): Promise<ChatSummary | null>;
  deleteChat(id: string): Promise<void>;
  touchChat(id: string): void;
  applyRemoteChatUpdate(id: string, update: { readonly name?: string; readonly updated_at?: string }): void;
  applyChatCommands(id: string, commands: readonly string[]): void;

  select(projectId: string | null, chatId: string | null): void;
  beginNewChat(projectId: string): void;
  restoreChatTabs(projectId: string, chatIds: readonly string[], activeChatId: string | null): void;
  restoreDraftTab(projectId: string, key: string): void;
  ensureChatTabs(projectId: string): void;
  activateChatTab(key: string): void;
  closeChatTab(key: string): void;
  convertDraftTab(key: string, chatId: string): void;
  setDraftDirty(key: string, dirty: boolean): void;
}

/** Emitted before a project is removed from the list, so that views which show it can close. */
export const projectLeaving = new Notice<[projectId: string]>();

const EMPTY: ProjectsData = {
  projects: [],
  details: {},
  chosenPaths: {},
  chatsByProject: {},
  loaded: false,
  selectedProjectId: null,
  selectedChatId: null,
  chatTabs: [],
  activeTabKey: null,
  tabsProjectId: null,
};

// The keys of drafts are unique across restarts, because unsent text is stored under them.
const makeDraft = (): ChatTabEntry => ({ key: `draft:${crypto.randomUUID()}`, chatId: null, dirty: false });

export const ProjectsStore = createStore<Projects>()((set, get) => {
  const users = new Turns();

  /**
   * Ties a request to the current user. `write` does nothing if the user has changed when the response
   * arrives.
   */
  function forThisUser() {
    const current = users.current();
    const write = (change: (state: Projects) => Partial<ProjectsData>) => {
      if (current()) set(change);
    };
    return { current, write };
  }

  /** Ids of projects that were created while the list was loading, so the response may lack them. */
  const justCreated = new Set<string>();
  const list = sharedLoad(
    () => {
      justCreated.clear();
      return backendApi.projects.list();
    },
    (answer) => {
      const items = answer?.items ?? [];
      const listed = new Set(items.map(({ id }) => id));
      set(({ projects }) => ({
        projects: [...projects.filter(({ id }) => justCreated.has(id) && !listed.has(id)), ...items],
        loaded: true,
      }));
    },
  );

  function changeTabs(change: (tabs: ChatTabs) => ChatTabs): void {
    set(({ tabsProjectId, chatTabs, activeTabKey }) => {
      const next = change({ projectId: tabsProjectId, tabs: chatTabs, activeKey: activeTabKey });
      return {
        tabsProjectId: next.projectId,
        chatTabs: next.tabs,
        activeTabKey: next.activeKey,
        selectedProjectId: next.projectId,
        selectedChatId: activeTab(next)?.chatId ?? null,
      };
    });
  }

  function drop(id: string): void {
    projectLeaving.emit(id);
    set((state) => {
      const projects = state.projects.filter((project) => project.id !== id);
      return {
        projects,
        details: without(state.details, id),
        chatsByProject: without(state.chatsByProject, id),
        ...(state.selectedProjectId === id && {
          selectedProjectId: projects[0]?.id ?? null,
          selectedChatId: null,
        }),
        ...(state.tabsProjectId === id && { chatTabs: [], activeTabKey: null, tabsProjectId: null }),
      };
    });
  }

  function changeListedChat(id: string, change: (chat: ChatSummary) => ChatSummary): void {
    set(({ chatsByProject }) => ({ chatsByProject: changeChat(chatsByProject, id, change) }));
  }

  return {
    ...EMPTY,

    load(restart = false) {
      if (restart) list.forget();
      return list.load();
    },

    async loadProject(id) {
      const reading = await get().readProject(id);
      return reading.kind === 'loaded' ? reading.detail : null;
    },

    async readProject(id) {
      const { current, write } = forThisUser();
      try {
        const detail = await backendApi.projects.get(id);
        const chosen = await readChosenPaths(id, detail.sources);
        const { sources: _, context_manifest: __, ...summary } = detail;
        write((state) => ({
          details: { ...state.details, [id]: detail },
          chosenPaths: { ...state.chosenPaths, [id]: chosen },
          projects: changeProject(state.projects, id, (project) => ({ ...project, ...summary })),
        }));
        return { kind: 'loaded', detail };
      } catch (error) {
        if (!isRefusal(error, 404)) return { kind: 'failed', error };
        if (current()) drop(id);
        return { kind: 'gone' };
      }
    },

    async loadChats(projectId) {
      const { write } = forThisUser();
      const chats = (await backendApi.projects.chats.list(projectId))?.items ?? [];
      write((state) => ({ chatsByProject: { ...state.chatsByProject, [projectId]: chats } }));
      return chats;
    },

    reset() {
      users.next();
      list.forget();
      set(EMPTY);
    },

    async createProject(body) {
      const { write } = forThisUser();
      const project = await backendApi.projects.create(body);
      justCreated.add(project.id);
      write((state) => ({
        projects: [project, ...state.projects.filter(({ id }) => id !== project.id)],
        chatsByProject: { ...state.chatsByProject, [project.id]: [] },
      }));
      return project;
    },

    async updateProject(id, patch) {
      const { write } = forThisUser();
      const changed = await backendApi.projects.patch(id, patch);
      write((state) => ({
        projects: changeProject(state.projects, id, (project) => ({ ...project, ...changed })),
        details: changeDetail(state.details, id, (detail) => ({ ...detail, ...changed })),
      }));
    },

    async deleteProject(id) {
      const { current } = forThisUser();
      await backendApi.projects.remove(id);
      dolva.window.tellOthers({ kind: 'project-gone', projectId: id });
      if (current()) drop(id);
    },

    removeProjectLocally(id) {
      if (get().projects.some((project) => project.id === id)) drop(id);
    },

    defaultProjectId: () => get().selectedProjectId,

    bumpProjectCost(id, amount) {
      if (!amount) return;
      set(({ projects }) => ({
        projects: changeProject(projects, id, (project) => ({
          ...project,
          total_cost_usd: (project.total_cost_usd ?? 0) + amount,
        })),
      }));
    },

    listedSources: (id) => sourcesHere(get().details[id]?.sources),
    localSources(id) {
      const { listedSources, chosenPaths } = get();
      return listedSources(id).filter(({ path }) => chosenPaths[id]?.includes(path));
    },
    localRoots: (id) =>
      get()
        .localSources(id)
        .map(({ path }) => path),

    async setSources(id, sources) {
      const { write } = forThisUser();
      const machine_id = AppInfoStore.getState().info?.machine_id;
      if (!machine_id) throw new Error('machine id not ready');
      const { listedSources, localRoots } = get();
      // The service replaces the whole list, so it also gets the sources that are ignored here.
      const ignored = listedSources(id)
        .filter(({ path }) => !localRoots(id).includes(path))
        .map(({ path, kind }) => ({ path, kind }));
      const stored = await backendApi.projects.putSources(id, {
        machine_id,
        sources: [...sources, ...ignored],
      });
      const chosen = await readChosenPaths(id, stored.sources);
      write((state) => ({
        chosenPaths: { ...state.chosenPaths, [id]: chosen },
        details: changeDetail(state.details, id, (detail) => ({
          ...detail,
          sources: [
            ...detail.sources.filter((source) => source.machine_id !== machine_id),
            ...stored.sources,
          ],
        })),
      }));
      await get().reindex(id);
    },

    async reindex(id) {
      const { write } = forThisUser();
      const machine_id = AppInfoStore.getState().info?.machine_id;
      const sources = get()
        .localSources(id)
        .map(({ path, kind }) => ({ path, kind }));
      if (!machine_id || sources.length === 0) return;
      const { generated_at, entries } = await dolva.projects.index({ sources });
      const stored = await backendApi.projects.putContextManifest(id, { machine_id, generated_at, entries });
      const context_manifest = {
        machine_id,
        generated_at: stored.generated_at,
        entry_count: stored.entry_count,
      };
      write((state) => ({
        details: changeDetail(state.details, id, (detail) => ({ ...detail, context_manifest })),
      }));
    },

    async createChat(projectId, body = {}) {
      const { write } = forThisUser();
      const chat = await backendApi.projects.chats.create(projectId, body);
      write(({ chatsByProject }) => {
        const others = chatsByProject[projectId]?.filter(({ id }) => id !== chat.id) ?? [];
        return { chatsByProject: { ...chatsByProject, [projectId]: [chat, ...others] } };
      });
      return chat;
    },

    async patchChat(id, patch) {
      const projectId = projectOfChat(get().chatsByProject, id);
      if (projectId === null) return null;
      const { write } = forThisUser();
      const before = get().chatsByProject[projectId]?.find((chat) => chat.id === id)?.name ?? '';
      changeListedChat(id, (chat) => ({ ...chat, ...patch }));
      const answer = await backendApi.chats.patch(id, patch).catch((error: unknown) => {
        const restored = (chat: ChatSummary) => (chat.name === patch.name ? { ...chat, name: before } : chat);
        write(({ chatsByProject }) => ({ chatsByProject: changeChat(chatsByProject, id, restored) }));
        throw error;
      });
      write(({ chatsByProject }) => ({ chatsByProject: changeChat(chatsByProject, id, () => answer) }));
      return answer;
    },

    async deleteChat(id) {
      const { current, write } = forThisUser();
      await backendApi.chats.remove(id);
      const projectId = projectOfChat(get().chatsByProject, id);
      if (projectId === null) return;
      write(({ chatsByProject }) => {
        const others = chatsByProject[projectId]?.filter((chat) => chat.id !== id) ?? [];
        return { chatsByProject: { ...chatsByProject, [projectId]: others } };
      });
      if (current()) changeTabs((tabs) => closeChat(tabs, id, makeDraft));
    },

    touchChat: (id) => changeListedChat(id, (chat) => ({ ...chat, updated_at: new Date().toISOString() })),

    applyRemoteChatUpdate(id, update) {
      const name = update.name?.trim();
      if (!name) return;
      changeListedChat(id, (chat) => ({ ...chat, name, updated_at: update.updated_at ?? chat.updated_at }));
    },

    applyChatCommands: (id, commands) => changeListedChat(id, (chat) => ({ ...chat, commands })),

    select(projectId, chatId) {
      changeTabs((tabs) => {
        if (projectId === null) return NO_CHAT_TABS;
        return chatId === null ? beginDraft(tabs, projectId, makeDraft) : openChat(tabs, projectId, chatId);
      });
    },
    beginNewChat: (projectId) => changeTabs((tabs) => beginDraft(tabs, projectId, makeDraft)),
    restoreChatTabs: (projectId, chatIds, activeChatId) =>
      changeTabs(() => restoreChats(projectId, chatIds, activeChatId, makeDraft)),
    restoreDraftTab: (projectId, key) => changeTabs((tabs) => restoreDraft(tabs, projectId, key)),
    ensureChatTabs: (projectId) => changeTabs((tabs) => ensureTab(tabs, projectId, makeDraft)),
    activateChatTab: (key) => changeTabs((tabs) => activateTab(tabs, key)),
    closeChatTab: (key) => changeTabs((tabs) => closeTab(tabs, key, makeDraft)),
    convertDraftTab: (key, chatId) => changeTabs((tabs) => convertDraft(tabs, key, chatId)),
    setDraftDirty: (key, dirty) => set(({ chatTabs }) => ({ chatTabs: markDraft(chatTabs, key, dirty) })),
  };
});

onSignOut('projects', () => ProjectsStore.getState().reset());

function sourcesHere(sources: readonly ProjectSource[] = []): readonly ProjectSource[] {
  const machine = AppInfoStore.getState().info?.machine_id;
  return machine ? sources.filter(({ machine_id }) => machine_id === machine) : [];
}

/** Tells the core the folders of a project on this computer, and returns those that were chosen here. */
function readChosenPaths(projectId: string, sources: readonly ProjectSource[]): Promise<readonly string[]> {
  return dolva.projects.setRoots(
    projectId,
    sourcesHere(sources).map(({ path }) => path),
  );
}
