import type { SyncTrackRequest } from '../../shared/records/tools';

/** What the core sends to the hosted service by itself: the files of chats and projects. */
export interface SyncServices {
  trackSyncChat(request: SyncTrackRequest): void;
  syncRunEnded(request: { readonly chat_id: string }): void;
  stopAllSync(): void;
}
