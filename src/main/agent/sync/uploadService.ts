import type { Backend } from '../../backend';
import type { SettingsStore } from '../../settings';
import { requestUploadUrls, type UploadUrlsRequest } from './requestUploadUrls';
import { RefusedRequest, type TryOptions } from './tries';

/**
 * Upload URLs, keyed by path, or the reason why there are none: the service refuses these files, the request
 * may succeed later, or it needs a new access token.
 */
export type UploadUrls = ReadonlyMap<string, string> | 'rejected' | 'failed' | 'needs token';

export interface UploadServiceNeeds {
  readonly backend: Backend;
  readonly settings: Pick<SettingsStore, 'getMachineId'>;
  /** Called when the service accepts no files at all. */
  stopAllSync(): void;
  /** Called when the service doesn't know the chat. */
  untrackSyncChat(chatId: string): void;
}

export interface UploadService {
  /** Whether files of the chat may be uploaded, as far as is known. */
  takes(chatId: string): boolean;
  requestUrls(request: UploadUrlsRequest, options: TryOptions): Promise<UploadUrls>;
}

/** Requests upload URLs and remembers refusals, so that refused requests aren't repeated. */
export function createUploadService(needs: UploadServiceNeeds): UploadService {
  const { backend, settings } = needs;
  const unknownChats = new Set<string>();
  let isSwitchedOff = false;
  /** Whether the service refused this machine. Reset at the next sign-in. */
  let isMachineRefused = false;
  let rejectedToken: string | null = null;
  backend.onAccessToken((token) => {
    if (token === null) isMachineRefused = false;
  });

  const takes = (chatId: string) =>
    !isSwitchedOff && !isMachineRefused && !unknownChats.has(chatId) && backend.currentAccessToken() !== null;

  const learnFrom = (refusal: RefusedRequest, chatId: string, token: string): UploadUrls => {
    if (refusal.status === 401) {
      rejectedToken = token;
      return 'needs token';
    }
    if (refusal.isSwitchedOff) {
      console.info('[blob-sync] file sync is off on the backend; stopping for this session');
      isSwitchedOff = true;
      needs.stopAllSync();
    } else if (refusal.status === 403) {
      console.warn('[blob-sync] the backend refused this machine; stopping until the next sign-in');
      isMachineRefused = true;
      needs.stopAllSync();
    } else if (refusal.status === 404) {
      unknownChats.add(chatId);
      needs.untrackSyncChat(chatId);
    } else {
      console.warn('[blob-sync] upload URLs request failed:', refusal.message);
      return refusal.isTemporary ? 'failed' : 'rejected';
    }
    return 'failed';
  };

  return {
    takes,
    async requestUrls(request, options) {
      const token = backend.currentAccessToken();
      if (token === null || token === rejectedToken) return 'needs token';
      try {
        return await requestUploadUrls(backend, settings.getMachineId(), request, options);
      } catch (error) {
        if (options.signal.aborted) return 'failed';
        if (error instanceof RefusedRequest) return learnFrom(error, request.chatId, token);
        console.warn('[blob-sync] upload URLs request failed:', error);
        return 'failed';
      }
    },
  };
}
