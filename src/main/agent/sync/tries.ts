import { setTimeout as wait } from 'node:timers/promises';

const TRIES = 3;

/** Thrown when the service responds to a request with an error status. */
export class RefusedRequest extends Error {
  constructor(
    readonly status: number,
    readonly code = '',
  ) {
    super(`HTTP ${status}${code && ` ${code}`}`);
  }

  /** Whether the service doesn't support file uploads at all. */
  get isSwitchedOff(): boolean {
    return this.status === 503 && this.code === 'file_sync_disabled';
  }

  /** Whether the same request may succeed later. */
  get isTemporary(): boolean {
    return !this.isSwitchedOff && (this.status === 408 || this.status === 429 || this.status >= 500);
  }
}

export interface TryOptions {
  /** Time in ms before the second attempt. The wait before the third attempt is four times as long. */
  readonly pauseMs: number;
  /** Aborts the current attempt and further ones. */
  readonly signal: AbortSignal;
}

/** Repeats work that fails temporarily, such as when the connection breaks or the service is busy. */
export async function withRetries<Result>(
  work: () => Promise<Result>,
  { pauseMs, signal }: TryOptions,
): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await work();
    } catch (error) {
      const isFinal = error instanceof RefusedRequest && !error.isTemporary;
      if (isFinal || attempt === TRIES || signal.aborted) throw error;
    }
    await wait(pauseMs * 4 ** (attempt - 1), null, { signal, ref: false });
  }
}
