import { toast } from 'sonner';
import { createStore } from 'zustand/vanilla';
import type { Stop } from '../../../shared/lifecycle';
import type { ProjectSummary } from '../../../shared/protocol/rest';
import { fileNameOf } from '../../kit/text/text';
import { onSignOut } from '../auth/resetAllStores';
import { backendApi } from '../backend/api';
import { coreErrorMessage } from '../backend/coreErrorMessage';
import { type StillCurrent, Turns } from '../backend/turns';
import { userErrorMessage } from '../backend/userErrorMessage';
import { isGoneFromDisk } from '../files/kindOnDisk';
import { ProjectsStore, projectLeaving } from '../projects/ProjectsStore';
import {
  bindWorkbenchSession,
  forgetWorkbenchSession,
  moveWorkbenchSession,
  restoreChatTabsFor,
  restoreEditorTabs,
  unbindWorkbenchSession,
} from '../session/workbenchSession';
import { exclusively } from '../settings/exclusively';
import { keptSettings } from '../settings/keptSettings';
import { EditorTabsStore } from '../tabs/EditorTabsStore';
import { createProjectFolder } from './createProjectFolder';
import { forgetDetailSearch, searchDetails } from './detailSearch';
import { closeRoot, openFailure, openRoot } from './explorerRoot';
import { type FolderPlace, folderSources, isUnreachable, projectForFolder } from './folderProject';
import { isEmptyProject, offerOtherProject, withdrawOtherProject } from './offerOtherProject';
import { pathKey } from './pathKey';
import { readTextsByKey } from './readTextsByKey';
import { type RecentFolder, type Recents, readRecents, seeded, touched, withoutFolder } from './recents';
import { rememberService } from './serviceOfFolder';

export interface OpenFolder extends FolderPlace {
  /** Null until the folder is linked to its project. */
  readonly projectId: string | null;
  /** Project of the folder at its former path. A moved folder is linked to it again. */
  readonly formerProjectId?: string | null;
  /**
   * Earlier project of the folder that the user can't open any more, or that was empty. What the user was writing
   * there moves here.
   */
  readonly lostProjectId?: string;
  readonly status: 'binding' | 'ready' | 'error' | 'missing';
  /** Message for the status `error`; otherwise null. */
  readonly error: string | null;
}

/** A moved folder, or one that a project has only on other computers. */
export interface MovedFolder {
  /** Previous path, or an empty text if the project had no folder on this computer. */
  readonly path: string;
  readonly name: string;
  readonly projectId?: string | null;
  /** Empty project of the folder, which this one replaces. */
  readonly emptyProjectId?: string;
}

export interface FoldersData {
  readonly phase: 'start' | 'workbench';
  /** Whether the recent folders have been loaded. */
  readonly hydrated: boolean;
  /** Recently opened folders, latest first. */
  readonly recents: Recents;
  /** Paths of recent folders that don't exist at the moment. */
  readonly missing: Readonly<Record<string, true>>;
  /** Project id of each folder that was ever linked, keyed by the key of the folder. */
  readonly folderProjects: Readonly<Record<string, string>>;
  readonly folder: OpenFolder | null;
}

export interface Folders extends FoldersData {
  /** Loads the recent folders on the first call. Every call checks which of them still exist. */
  hydrate(): Promise<void>;
  refreshMissing(): Promise<void>;
  /** Fills the list of recent folders from the user's projects. Runs only once for each installation. */
  seedRecents(): Promise<void>;
  openDialog(): Promise<void>;
  createNew(templateId: string): Promise<void>;
  openPath(path: string): Promise<void>;
  /** Links the open folder to its project. Can be called again while an earlier attempt is still waiting. */
  bind(): Promise<void>;
  closeFolder(): Promise<void>;
  markFolderMissing(): void;
  removeRecent(path: string): Promise<void>;
  /** Asks the user where a missing folder is now, and opens it there. */
  locate(folder: MovedFolder): Promise<void>;
  /** Opens a moved folder at its new path. The folder keeps its project, chats and tabs. */
  relocate(path: string, from?: MovedFolder | null): Promise<void>;
  reset(): void;
}

const KEPT = keptSettings({
  recents: ['recent.projects', readRecents],
  folderProjects: ['folder.projectMap', readTextsByKey],
});
const SEEDED_KEY = 'recent.seeded.v1';
/** Time in ms between requests to a service that couldn't be reached. */
const ASK_AGAIN_MS = 10_000;

const EMPTY: FoldersData = {
  phase: 'start',
  hydrated: false,
  recents: [],
  missing: {},
  folderProjects: {},
  folder: null,
};

export const FolderStore = createStore<Folders>()((set, get) => {
  /** Each open folder has a turn of its own, and so has the start page. */
  const folders = new Turns();
  const users = new Turns();
  /** Opening or closing a folder cancels an earlier request to open one. */
  const openings = new Turns();
  /** Only the latest attempt to link a folder to its project counts. */
  const tries = new Turns();
  let triesWaiting = 0;
  let stopFollowing: Stop | null = null;
  let tabsRestored = Promise.resolve();

  /** Closes the tabs and chats of the old folder, and shows the next folder or the start page. */
  function show(folder: OpenFolder | null, keepChats = false): void {
    withdrawOtherProject();
    unbindWorkbenchSession();
    folders.next();
    tabsRestored = Promise.resolve();
    EditorTabsStore.getState().reset();
    if (!keepChats) ProjectsStore.getState().select(null, null);
    set({ folder, phase: folder ? 'workbench' : 'start' });
  }

  /** Updates the open folder. The status `missing` is kept, whatever the result of linking the folder. */
  function changeFolder(change: Partial<OpenFolder>): void {
    set(({ folder }) => {
      if (!folder) return {};
      const status = folder.status === 'missing' ? 'missing' : (change.status ?? folder.status);
      return { folder: { ...folder, ...change, status } };
    });
  }

  /**
   * Updates the recent folders. Never rejects, because a folder must open even if the list can't be saved.
   */
  async function changeRecents(change: (recents: Recents) => Recents): Promise<void> {
    let before: Recents = [];
    const recents = await KEPT.change('recents', (stored) => {
      before = stored;
      return change(stored);
    }).catch(reportUnsaved);
    if (!recents) return;
    set({ recents });
    const kept = new Set(recents.map(({ path }) => pathKey(path)));
    for (const { path } of before) if (!kept.has(pathKey(path))) forgetWorkbenchSession(path);
  }

  const touch = ({ path, name }: FolderPlace, projectId?: string | null): Promise<void> => {
    const recent: RecentFolder = { path, name, lastOpenedAt: new Date().toISOString() };
    return changeRecents((recents) => touched(recents, projectId ? { ...recent, projectId } : recent));
  };

  async function bindFolder(folder: OpenFolder, still: StillCurrent, isRetry: boolean): Promise<void> {
    const remember = async (projectId: string) => {
      const folderProjects = await KEPT.change('folderProjects', (map) =>
        map[folder.key] === projectId ? map : { ...map, [folder.key]: projectId },
      ).catch(reportUnsaved);
      if (folderProjects) set({ folderProjects });
    };
    const mapped = async () => (await KEPT.load()).folderProjects[folder.key];
    const knownProjectId = folder.projectId ?? folder.formerProjectId ?? null;
    const found = await projectForFolder({ folder, knownProjectId, mapped, isRetry, still, remember });
    if (found === null) return;
    const { projectId, lostProjectId = folder.lostProjectId } = found;

    await remember(projectId);
    await touch(folder, projectId);
    if (!still()) return;
    await ProjectsStore.getState().loadChats(projectId);
    if (!still()) return;
    await restoreChatTabsFor(folder.path, projectId, still);
    if (!still()) return;

    const { projects, reindex } = ProjectsStore.getState();
    if (!projects.some(({ id }) => id === projectId)) {
      await get().closeFolder();
      return;
    }
    changeFolder({ status: 'ready', projectId, lostProjectId });
    // The question about another project comes last, so that its notice is in front of the others.
    rememberService(folder.key, found.lostProjectId !== undefined)
      .catch(reportUnsaved)
      .then(() =>
        offerOtherProject(folder, projectId, get().recents, still, (other) => {
          openInstead(folder, projectId, other).catch(reportUnlinked);
        }),
      )
      .catch(reportUnlinked);
    // If the session were bound earlier, it would be saved without the tabs that are still being restored.
    const bindSession = () => still() && bindWorkbenchSession(folder.path, projectId);
    void tabsRestored.then(bindSession, bindSession);
    if (found.indexed) return;
    reindex(projectId).catch(() => {
      // The service keeps its old list of files until the next successful indexing.
    });
  }

  /** Links the open folder as soon as the service responds again, unless the user retries before. */
  async function bindWhenReachable(still: StillCurrent): Promise<void> {
    const responds = () => backendApi.projects.list().then(Boolean, () => false);
    do await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
    while (still() && !(await responds()));
    if (still() && get().folder?.status === 'error') await get().bind();
  }

  /** Opens the folder with another project. Deletes its own one if that is still empty. */
  async function openInstead(
    folder: FolderPlace,
    ownProjectId: string,
    other: ProjectSummary,
  ): Promise<void> {
    const isEmpty = await isEmptyProject(ownProjectId, folder).catch(() => false);
    await get().relocate(folder.path, {
      path: '',
      name: other.name,
      projectId: other.id,
      ...(isEmpty && { emptyProjectId: ownProjectId }),
    });
    const { folder: opened } = get();
    if (!isEmpty || opened?.status !== 'ready' || opened.projectId !== other.id) return;
    // Another window may have written there in the meantime.
    if (await isEmptyProject(ownProjectId, folder)) {
      await ProjectsStore.getState().deleteProject(ownProjectId);
    }
  }

  /**
   * Opens a folder in the core. Returns null if the user has signed out or requested another folder in the
   * meantime.
   */
  async function openOwnRoot(path: string) {
    openings.next();
    const still = users.current();
    const isWanted = openings.current();
    const opened = await openRoot(path);
    if (!still()) await closeRoot();
    return still() && isWanted() ? opened : null;
  }

  return {
    ...EMPTY,

    async hydrate() {
      if (!get().hydrated) {
        stopFollowing?.();
        stopFollowing = KEPT.follow((changed) => {
          set(changed);
          if (changed.recents) void get().refreshMissing();
        });
        const still = users.current();
        const kept = await KEPT.load();
        if (!still()) return;
        set({ ...kept, hydrated: true });
      }
      await get().refreshMissing();
    },

    async refreshMissing() {
      const paths = get().recents.map(({ path }) => path);
      const areGone = await Promise.all(paths.map(isGoneFromDisk));
      const missing = paths.filter((_, place) => areGone[place]);
      set({ missing: Object.fromEntries(missing.map((path) => [path, true])) });
    },

    async seedRecents() {
      if (!get().hydrated || !ProjectsStore.getState().loaded) return;
      const still = users.current();
      const first = await exclusively(SEEDED_KEY, async () => {
        if (await dolva.store.get(SEEDED_KEY)) return false;
        await dolva.store.set(SEEDED_KEY, true);
        return true;
      });
      if (!first) return;
      await searchDetails();
      if (!still()) return;
      const candidates = ProjectsStore.getState().projects.flatMap(({ id, updated_at }) =>
        folderSources(id).map(({ path }) => ({
          path,
          name: fileNameOf(path),
          lastOpenedAt: updated_at,
          projectId: id,
        })),
      );
      if (candidates.length === 0) return;
      await changeRecents((recents) => seeded(recents, candidates));
      await get().refreshMissing();
    },

    async openDialog() {
      const [folder] = await dolva.dialogs.open({
        mode: 'folders',
        multi: false,
        createDirectory: true,
        title: 'Open project folder',
      });
      if (folder) await get().openPath(folder.path);
    },

    async createNew(templateId) {
      await createProjectFolder(templateId, {
        open: get().openPath,
        isSameUser: users.current(),
        isAwaited: openings.current(),
      });
    },

    async openPath(path) {
      const opened = await openOwnRoot(path);
      if (!opened) return;
      if (!opened.ok) {
        if (opened.code === 'not_found') set(({ missing }) => ({ missing: { ...missing, [path]: true } }));
        toast.error(openFailure(opened));
        return;
      }
      const { root, name, key } = opened;
      const current = get().folder;
      if (current?.key === key && current.status !== 'missing') {
        set({ phase: 'workbench' });
        return;
      }
      show({ path: root, name, key, projectId: null, status: 'binding', error: null });
      set(({ missing: { [path]: _, ...missing } }) => ({ missing }));
      void touch({ path: root, name, key });
      tabsRestored = restoreEditorTabs(root, folders.current());
      await get().bind();
    },

    async bind() {
      tries.next();
      const isOpen = folders.current();
      const isLatest = tries.current();
      const still = () => isOpen() && isLatest();
      const hasFailed = get().folder?.status === 'error';
      set(({ folder }) => ({ folder: folder && { ...folder, status: 'binding', error: null } }));
      const { folder } = get();
      if (!folder) return;
      triesWaiting++;
      try {
        await bindFolder(folder, still, hasFailed || triesWaiting > 1);
      } catch (error) {
        if (!still()) return;
        changeFolder({ status: 'error', error: coreErrorMessage(userErrorMessage(error)) });
        if (isUnreachable(error)) void bindWhenReachable(still);
      } finally {
        triesWaiting--;
      }
    },

    async closeFolder() {
      openings.next();
      show(null);
      await closeRoot();
    },

    markFolderMissing: () => changeFolder({ status: 'missing', error: null }),

    removeRecent: (path) => changeRecents((recents) => withoutFolder(recents, path)),

    async locate(folder) {
      const [found] = await dolva.dialogs.open({
        mode: 'folders',
        multi: false,
        title: folder.path ? `Locate “${folder.name}”` : `Choose the folder of “${folder.name}”`,
        // A renamed folder is usually still in the same parent folder.
        ...(folder.path && { defaultPath: folder.path }),
      });
      if (found) await get().relocate(found.path, folder);
    },

    async relocate(path, from = get().folder) {
      const opened = await openOwnRoot(path);
      if (!opened) return;
      if (!opened.ok) {
        toast.error(opened.message);
        return;
      }
      const { root, name, key } = opened;
      const formerProjectId = from?.projectId ?? null;
      // The chats of the open folder stay visible, unless it is opened with another project.
      const isSameProject = formerProjectId === get().folder?.projectId;
      const projectId = isSameProject ? formerProjectId : null;
      const moved = {
        path: root,
        name,
        key,
        projectId,
        formerProjectId,
        lostProjectId: from?.emptyProjectId,
      };
      show({ ...moved, status: 'binding', error: null }, projectId !== null);
      const still = folders.current();
      if (from?.path && pathKey(from.path) !== pathKey(root)) {
        dolva.unsent.move(pathKey(from.path), pathKey(root));
        await moveWorkbenchSession(from.path, root);
        await get().removeRecent(from.path);
      }
      await touch(moved, formerProjectId);
      if (!still()) return;
      tabsRestored = restoreEditorTabs(root, still);
      await get().bind();
    },

    reset() {
      withdrawOtherProject();
      users.next();
      folders.next();
      forgetDetailSearch();
      set(EMPTY);
    },
  };
});

onSignOut('workbenchSession', unbindWorkbenchSession);
onSignOut('explorerRoot', () => void closeRoot());
onSignOut('folder', () => FolderStore.getState().reset());

projectLeaving.on((projectId) => {
  const { folder, closeFolder } = FolderStore.getState();
  if (folder?.projectId !== projectId) return;
  if (folder.status !== 'binding') {
    void closeFolder();
    return;
  }
  // The folder is still being linked, which finds or creates another project for it.
  FolderStore.setState({ folder: { ...folder, projectId: null } });
  ProjectsStore.getState().select(null, null);
});

ProjectsStore.subscribe(({ loaded }, before) => {
  const { folder, bind } = FolderStore.getState();
  // The projects could be loaded again, so the service is reachable.
  if (loaded && !before.loaded && folder?.status === 'error') void bind();
});

function reportUnlinked(error: unknown): void {
  console.error('The other project of a folder could not be found or opened', error);
}

function reportUnsaved(error: unknown): void {
  console.error('The settings could not keep a folder', error);
}
