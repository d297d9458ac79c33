import type { SyncTrackRequest } from '../../../shared/records/tools';
import type { Backend } from '../../backend';
import type { HandlersOf } from '../../handlers/handler';
import type { SettingsStore } from '../../settings';
import { createTaskQueue } from '../../taskQueue';
import { SyncTree } from './SyncTree';
import { type SyncFolder, type SyncPlaces, syncFoldersOf } from './syncFolders';
import { SYNC_TIMES, type SyncTimes } from './syncTimes';
import { createUploadService } from './uploadService';

const UPLOADS_AT_ONCE = 4;

interface TrackedChat {
  readonly trees: readonly SyncTree[];
  /** Timer that ends the tracking some time after the last run. */
  linger?: NodeJS.Timeout;
}

/** Uploads the files of chats and projects to the hosted service. */
export interface Sync {
  readonly handlers: HandlersOf<'sync'>;
  track(request: SyncTrackRequest): void;
  runEnded(request: { readonly chat_id: string }): void;
  stop(): void;
}

export interface SyncNeeds extends SyncPlaces {
  readonly backend: Backend;
  readonly settings: Pick<SettingsStore, 'getMachineId'>;
  readonly times?: SyncTimes;
}

/**
 * Creates the sync, which uploads the folders that agents work in, so that the hosted service can read their
 * files.
 */
export function createSync({ backend, settings, times = SYNC_TIMES, ...places }: SyncNeeds): Sync {
  const chats = new Map<string, TrackedChat>();
  const trees = new Map<string, SyncTree>();
  const uploads = createTaskQueue(UPLOADS_AT_ONCE);
  /** Keeps the order of starts and ends, because finding the folders of a chat takes time. */
  const inTurn = createTaskQueue();
  let stopping = new AbortController();

  const registerSyncTree = (folder: SyncFolder, chatId: string): SyncTree => {
    const tries = { pauseMs: times.retry, signal: stopping.signal };
    const needs = { platform: places.platform, service, times, uploads, tries };
    const tree = trees.get(folder.key) ?? new SyncTree(folder, needs);
    trees.set(folder.key, tree);
    tree.track(chatId);
    return tree;
  };

  const untrackSyncTree = async (tree: SyncTree, chatId: string): Promise<void> => {
    await tree.untrack(chatId);
    const { key } = tree.folder;
    if (!tree.isTracked && trees.get(key) === tree) trees.delete(key);
  };

  const untrackSyncChat = (chatId: string): void => {
    const chat = chats.get(chatId);
    if (!chat) return;
    chats.delete(chatId);
    clearTimeout(chat.linger);
    for (const tree of chat.trees) void untrackSyncTree(tree, chatId);
  };

  const stop = (): void => {
    stopping.abort();
    stopping = new AbortController();
    for (const { linger } of chats.values()) clearTimeout(linger);
    for (const tree of trees.values()) tree.stop();
    chats.clear();
    trees.clear();
  };

  const service = createUploadService({ backend, settings, stopAllSync: stop, untrackSyncChat });
  backend.onAccessToken((token) => {
    // The files belong to the user who has signed out, so they must not be uploaded on behalf of the next
    // user.
    if (token === null) stop();
    else for (const tree of trees.values()) tree.resume();
  });

  const sync: Omit<Sync, 'handlers'> = {
    stop,
    track(request) {
      const chatId = request.chat_id;
      if (typeof chatId !== 'string' || chatId === '' || !service.takes(chatId)) return;
      const { signal } = stopping;
      void inTurn(async () => {
        const folders = await syncFoldersOf(request, places);
        if (signal.aborted) return;
        const before = chats.get(chatId);
        clearTimeout(before?.linger);
        const now = folders.map((folder) => registerSyncTree(folder, chatId));
        chats.set(chatId, { trees: now });
        for (const tree of before?.trees ?? []) if (!now.includes(tree)) void untrackSyncTree(tree, chatId);
      });
    },
    runEnded({ chat_id: chatId }) {
      void inTurn(async () => {
        const chat = chats.get(chatId);
        if (!chat) return;
        for (const tree of chat.trees) tree.scanAll();
        clearTimeout(chat.linger);
        chat.linger = setTimeout(untrackSyncChat, times.linger, chatId).unref();
      });
    },
  };
  return {
    ...sync,
    handlers: {
      SYNC_SET_TOKEN: (_caller, token) => backend.setAccessToken(token),
      SYNC_TRACK: (_caller, request) => sync.track(request),
      SYNC_RUN_ENDED: (_caller, request) => sync.runEnded(request),
    },
  };
}
