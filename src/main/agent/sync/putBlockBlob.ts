import { open } from 'node:fs/promises';
import * as http from 'node:http';
import * as https from 'node:https';
import { inBatches } from '../../../shared/inBatches';
import { RefusedRequest, type TryOptions, withRetries } from './tries';

const BLOCK_BYTES = 8 * 1024 * 1024;
const BLOCKS_AT_ONCE = 4;
const STANDSTILL_MS = 60_000;

/** Uploads a file to the signed URL of an Azure block blob. A large file is uploaded in blocks. */
export async function putBlockBlob(path: string, address: string, options: TryOptions): Promise<void> {
  const url = new URL(address);
  const put = (body: Uint8Array, query = '', headers = {}) => {
    const target = new URL(url);
    // Appended as a string: `searchParams` could encode the signature in a different way and make it invalid.
    if (query) target.search += `${url.search ? '&' : '?'}${query}`;
    return withRetries(() => putBytes(target, body, headers, options.signal), options);
  };

  const file = await open(path);
  try {
    const { size } = await file.stat();
    if (size <= BLOCK_BYTES) {
      await put(await file.readFile(), '', { 'x-ms-blob-type': 'BlockBlob' });
      return;
    }
    const ids = Array.from({ length: Math.ceil(size / BLOCK_BYTES) }, (_, index) => blockId(index));
    await inBatches([...ids.entries()], BLOCKS_AT_ONCE, async ([index, id]) => {
      const block = Buffer.allocUnsafe(Math.min(BLOCK_BYTES, size - index * BLOCK_BYTES));
      const { bytesRead } = await file.read(block, 0, block.length, index * BLOCK_BYTES);
      if (bytesRead < block.length) throw new Error('The file became shorter while it was read.');
      await put(block, `comp=block&blockid=${encodeURIComponent(id)}`);
    });
    const list = ids.map((id) => `<Latest>${id}</Latest>`).join('');
    const xml = `<?xml version="1.0" encoding="utf-8"?><BlockList>${list}</BlockList>`;
    await put(Buffer.from(xml), 'comp=blocklist');
  } finally {
    await file.close();
  }
}

/** Returns the id of a block. All ids of a blob must have the same length. */
function blockId(index: number): string {
  return Buffer.from(String(index).padStart(6, '0')).toString('base64');
}

/**
 * Uploads bytes and fails after a minute without data on the connection. With `fetch`, it would take five
 * minutes.
 */
function putBytes(
  url: URL,
  body: Uint8Array,
  headers: http.OutgoingHttpHeaders,
  signal: AbortSignal,
): Promise<void> {
  const { request } = url.protocol === 'https:' ? https : http;
  return new Promise((resolve, reject) => {
    const options = {
      method: 'PUT',
      headers: { 'Content-Length': body.length, ...headers },
      timeout: STANDSTILL_MS,
      signal,
    };
    const sending = request(url, options, (response) => {
      const status = response.statusCode ?? 0;
      response.resume();
      if (status >= 200 && status < 300) resolve();
      else reject(new RefusedRequest(status));
    });
    sending.on('timeout', () =>
      sending.destroy(new Error('The upload stalled: no data was transferred for a minute.')),
    );
    sending.on('error', reject);
    sending.end(body);
  });
}
