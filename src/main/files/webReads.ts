const MIB = 1024 * 1024;

/** Files that lie on the web, for the document viewers. */
export interface WebReads {
  /** Every failure rejects with a sentence for the user. */
  readUrlToBuffer(address: string, readId: string): Promise<Uint8Array>;
  cancelUrlRead(readId: string): void;
}

export interface WebReadLimits {
  readonly largest?: number;
  /** How long a server may send nothing. */
  readonly stallMs?: number;
}

/** Reads whole files from the web, without cookies or anything else that tells who asks. */
export function createWebReads({ largest = 512 * MIB, stallMs = 30_000 }: WebReadLimits = {}): WebReads {
  const reads = new Map<string, AbortController>();
  return {
    async readUrlToBuffer(address, readId) {
      const url = webAddressOf(address);
      const stop = new AbortController();
      if (readId) reads.set(readId, stop);
      const stall = setTimeout(() => stop.abort(new Error('The server stopped responding')), stallMs);
      try {
        const response = await fetch(url, { signal: stop.signal });
        return await bytesOf(response, largest, () => stall.refresh());
      } catch (error) {
        throw stop.signal.aborted ? stop.signal.reason : reasonOf(error);
      } finally {
        clearTimeout(stall);
        // The rest of an answer that was refused need not come.
        stop.abort();
        // A newer read may have come under the same id.
        if (reads.get(readId) === stop) reads.delete(readId);
      }
    },
    cancelUrlRead: (readId) => reads.get(readId)?.abort(new Error('Cancelled')),
  };
}

function webAddressOf(address: unknown): URL {
  if (typeof address !== 'string' || address.trim() === '') throw new Error('A web address is required');
  if (!URL.canParse(address.trim())) throw new Error('Invalid web address');
  const url = new URL(address.trim());
  if (!/^https?:$/.test(url.protocol)) throw new Error('Only http and https links can be opened');
  return url;
}

async function bytesOf(response: Response, largest: number, onProgress: () => void): Promise<Uint8Array> {
  if (!response.ok) throw new Error(`HTTP ${response.status} ${response.statusText}`.trim());
  const announced = Number(response.headers.get('content-length'));
  if (announced > largest) throw new Error(`File too large (${Math.round(announced / MIB)} MB)`);
  // Grows in place: nothing is held twice, and no server has to tell the length, or the truth about it.
  const buffer = new ArrayBuffer(0, { maxByteLength: largest });
  const bytes = new Uint8Array(buffer);
  for await (const chunk of response.body ?? []) {
    onProgress();
    const start = buffer.byteLength;
    if (start + chunk.length > largest) throw new Error(`File too large (over ${largest / MIB} MB)`);
    buffer.resize(start + chunk.length);
    bytes.set(chunk, start);
  }
  return bytes;
}

/** In words for the user: a request without an answer says "fetch failed", and the reason stands behind that. */
export function reasonOf(error: unknown): Error {
  const { message, cause } = error instanceof Error ? error : new Error(String(error));
  return new Error((cause instanceof Error && cause.message) || message);
}
