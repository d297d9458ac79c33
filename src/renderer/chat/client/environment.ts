import { toast } from 'sonner';
import type { Stop } from '../../../shared/lifecycle';
import { AuthStore, getAccessToken } from '../../app/auth/AuthStore';
import { accessTokenAfter } from '../../app/auth/hostedAuthClient';
import { backendApi } from '../../app/backend/api';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { userErrorMessage } from '../../app/backend/userErrorMessage';
import { buildSettings, isServiceLocal } from '../../app/buildSettings';
import { activeUserCommands, splitCommandIds, userCommandPayloads } from '../../app/commands/commandCatalog';
import { existingFiles } from '../../app/commands/existingFiles';
import { type UserCommands, UserCommandsStore } from '../../app/commands/UserCommandsStore';
import { announceRunEnded } from '../../app/explorer/state/runEnded';
import { FeedbackStore } from '../../app/feedback/FeedbackStore';
import { FolderStore } from '../../app/folders/FolderStore';
import { type AppInfoState, AppInfoStore } from '../../app/info/AppInfoStore';
import { LayoutStore } from '../../app/layout/LayoutStore';
import { ProjectMembersStore } from '../../app/projects/ProjectMembersStore';
import { type Projects, ProjectsStore } from '../../app/projects/ProjectsStore';
import { type UiSettings, UiSettingsStore } from '../../app/settings/UiSettingsStore';
import { openFileTab } from '../../app/tabs/documents';
import { EditorTabsStore, openFilesOf } from '../../app/tabs/EditorTabsStore';

/** Everything that the chat client uses from the rest of the page. Tests provide their own. */
export interface Environment {
  readonly page: {
    readonly socketBase: () => string;
    readonly openWebSocket: (address: string) => WebSocket;
    readonly isHidden: () => boolean;
    readonly onNextFrame: (listener: () => void) => Stop;
    readonly onOnline: (listener: () => void) => Stop;
    /** Calls the listener, possibly twice, when the page is closed. This is the last chance to save anything. */
    readonly onLeave: (listener: () => void) => Stop;
  };
  readonly service: {
    readonly chats: Pick<(typeof backendApi)['chats'], 'messages' | 'runs'>;
    readonly runs: Pick<(typeof backendApi)['runs'], 'get' | 'events'>;
    readonly uploads: Pick<(typeof backendApi)['uploads'], 'upload'>;
  };
  readonly toast: Pick<typeof toast, 'error' | 'warning' | 'message'>;
  readonly wordingOf: (error: unknown) => string;

  /**
   * Returns a token other than the refused one if there is one, or null if the user is signed out. Rejects if
   * the service can't be asked for a new token.
   */
  readonly accessToken: (refused: string | null) => Promise<string | null>;
  /** Calls the listener when the signed-in user gets a new token. */
  readonly onNewToken: (listener: () => void) => Stop;
  /** Returns null if the user is signed out. */
  readonly userId: () => string | null;
  readonly appInfo: () => Pick<AppInfoState, 'info' | 'display' | 'models' | 'init' | 'refreshPermissions'>;
  readonly settings: () => Pick<
    UiSettings,
    'approvalModeOf' | 'subagentsEnabled' | 'commandNotes' | 'setSubagentsEnabled' | 'setComputer'
  >;
  readonly projects: () => Pick<
    Projects,
    | 'projects'
    | 'chatsByProject'
    | 'localSources'
    | 'localRoots'
    | 'patchChat'
    | 'touchChat'
    | 'bumpProjectCost'
    | 'applyRemoteChatUpdate'
    | 'applyChatCommands'
    | 'removeProjectLocally'
    | 'readProject'
  >;
  readonly members: () => Pick<ReturnType<typeof ProjectMembersStore.getState>, 'people' | 'load' | 'forget'>;
  readonly commands: {
    /** Separates the service's commands from the user's own. */
    readonly split: typeof splitCommandIds;
    readonly library: () => UserCommands['commands'];
    /** Returns the user's own commands that are active in a chat. */
    readonly active: typeof activeUserCommands;
    readonly setActive: UserCommands['setActive'];
    readonly payloads: typeof userCommandPayloads;
    readonly existingFiles: typeof existingFiles;
  };

  /** Returns the chat that the user sees, or null if there is none. */
  readonly shownChat: () => string | null;
  /** Calls the listener whenever the user may see another chat than before. */
  readonly onShownChatChange: (listener: () => void) => Stop;
  /** Returns the open files, with the active one first. Returns none if the service must not know them. */
  readonly openFiles: () => readonly string[];
  readonly openFileTab: (target: string, options: { readonly chatId: string }) => void;
  readonly announceRunEnded: (chatId: string) => void;
  /** Counts the requests after which the user is asked to rate the app. */
  readonly countRequest: () => void;
}

/** The browser may drop messages that are sent during the last of these events. */
const LEAVING = ['beforeunload', 'pagehide'] as const;

export const pageEnvironment: Environment = {
  page: {
    socketBase: () => buildSettings().socketBase,
    openWebSocket: (address) => new WebSocket(address),
    isHidden: () => document.hidden,
    onNextFrame(listener) {
      const request = requestAnimationFrame(listener);
      return () => cancelAnimationFrame(request);
    },
    onOnline(listener) {
      window.addEventListener('online', listener);
      return () => window.removeEventListener('online', listener);
    },
    onLeave(listener) {
      for (const type of LEAVING) window.addEventListener(type, listener);
      return () => {
        for (const type of LEAVING) window.removeEventListener(type, listener);
      };
    },
  },
  service: backendApi,
  toast,
  wordingOf: (error) => coreErrorMessage(userErrorMessage(error)),

  accessToken: (refused) => (refused === null ? getAccessToken() : accessTokenAfter(refused)),
  onNewToken: (listener) =>
    AuthStore.subscribe(({ session }, before) => {
      if (session && session.access_token !== before.session?.access_token) listener();
    }),
  userId: () => AuthStore.getState().user?.id ?? null,
  appInfo: AppInfoStore.getState,
  settings: UiSettingsStore.getState,
  projects: ProjectsStore.getState,
  members: ProjectMembersStore.getState,
  commands: {
    split: splitCommandIds,
    library: () => UserCommandsStore.getState().commands,
    active: activeUserCommands,
    setActive: (chatId, ids) => UserCommandsStore.getState().setActive(chatId, ids),
    payloads: userCommandPayloads,
    existingFiles,
  },

  shownChat() {
    const isInView = FolderStore.getState().phase === 'workbench' && LayoutStore.getState().rightOpen;
    if (document.hidden || !isInView) return null;
    const { chatTabs, activeTabKey } = ProjectsStore.getState();
    return chatTabs.find(({ key }) => key === activeTabKey)?.chatId ?? null;
  },
  onShownChatChange(listener) {
    const stops = [FolderStore, LayoutStore, ProjectsStore].map((store) => store.subscribe(listener));
    document.addEventListener('visibilitychange', listener);
    return () => {
      for (const stop of stops) stop();
      document.removeEventListener('visibilitychange', listener);
    };
  },
  openFiles: () => (isServiceLocal() ? openFilesOf(EditorTabsStore.getState()) : []),
  openFileTab,
  announceRunEnded,
  countRequest: () => FeedbackStore.getState().countRequest(),
};
