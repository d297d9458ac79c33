import type { SyncTrackRequest } from '../../shared/records/tools';

/** What the core sends to the hosted service by itself: the files of chats and projects. */
export interface SyncServices {
  /** Takes the signed-in user's token from a page; anything but a text that says something signs out. */
  setAccessToken(token: unknown): void;
  trackSyncChat(request: SyncTrackRequest): void;
  syncRunEnded(request: { readonly chat_id: string }): void;
  stopAllSync(): void;
}

export function standInSync(): SyncServices {
  return {
    setAccessToken: () => {},
    trackSyncChat: () => {},
    syncRunEnded: () => {},
    stopAllSync: () => {},
  };
}
