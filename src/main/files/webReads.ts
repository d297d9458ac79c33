const MIB = 1024 * 1024;

/** Reads files from the web for the document viewers. */
export interface WebReads {
  /** Reads a file. Rejects with a message that can be shown to the user. */
  readUrlToBuffer(address: string, readId: string): Promise<Uint8Array>;
  cancelUrlRead(readId: string): void;
}

export interface WebReadLimits {
  readonly largest?: number;
  /** Time in ms without received data after which a read is aborted. */
  readonly stallMs?: number;
}

/** Reads whole files from the web, without cookies or other data that identifies the user. */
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
        throw stop.signal.aborted ? stop.signal.reason : causeOf(error);
      } finally {
        clearTimeout(stall);
        // Stops the transfer if the response was rejected.
        stop.abort();
        // A newer read may have started with the same id.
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
  // The buffer grows in place, so that the data is never copied, and the length announced by the server isn't
  // relied on.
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

/**
 * Returns an error with the message of the cause, which says more than the error itself: a failed request only
 * says "fetch failed".
 */
export function causeOf(error: unknown): Error {
  const { message, cause } = error instanceof Error ? error : new Error(String(error));
  return new Error((cause instanceof Error && cause.message) || message);
}
