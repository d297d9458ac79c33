import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, textOr } from '../../../shared/read';
import type { Backend } from '../../backend';
import type { ChangedFile } from './scanSyncTree';
import type { SyncFolder } from './syncFolders';
import { RefusedRequest, type TryOptions, withRetries } from './tries';

const TIMEOUT_MS = 30_000;

export interface UploadUrlsRequest {
  readonly chatId: string;
  readonly area: SyncFolder['area'];
  readonly files: readonly ChangedFile[];
}

/**
 * Requests upload URLs for files. Returns the URL of each path that the service accepts. Throws a
 * `RefusedRequest` if the service refuses the request.
 */
export async function requestUploadUrls(
  { askBackend }: Pick<Backend, 'askBackend'>,
  machineId: string,
  { chatId, area, files }: UploadUrlsRequest,
  options: TryOptions,
): Promise<ReadonlyMap<string, string>> {
  const body = JSON.stringify({
    machine_id: machineId,
    files: files.map(({ path, size }) => ({ area, path, size })),
  });
  const ask = async () => {
    const response = await askBackend(`chats/${encodeURIComponent(chatId)}/files/upload-urls`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body,
      signal: AbortSignal.any([options.signal, AbortSignal.timeout(TIMEOUT_MS)]),
    });
    // The user isn't signed in.
    if (!response) throw new RefusedRequest(401);
    if (!response.ok)
      throw new RefusedRequest(response.status, codeIn(await response.json().catch(() => null)));
    return urlsIn(await response.json(), area);
  };
  return withRetries(ask, options);
}

function codeIn(reply: unknown): string {
  const error = isRecord(reply) ? reply.error : null;
  return textOr(fieldsOf(error).code, '');
}

function urlsIn(reply: unknown, area: SyncFolder['area']): ReadonlyMap<string, string> {
  const items = isRecord(reply) && Array.isArray(reply.items) ? reply.items : [];
  return new Map(
    items.flatMap((item) =>
      isRecord(item) && item.area === area && typeof item.path === 'string' && typeof item.url === 'string'
        ? [[item.path, item.url] as const]
        : [],
    ),
  );
}
