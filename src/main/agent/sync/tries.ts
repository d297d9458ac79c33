import { setTimeout as wait } from 'node:timers/promises';

const TRIES = 3;

/** A request that was answered, but not with what it asked for. */
export class RefusedRequest extends Error {
  constructor(
    readonly status: number,
    readonly code = '',
  ) {
    super(`HTTP ${status}${code && ` ${code}`}`);
  }

  /** Whether the service has no place for files at all. */
  get isSwitchedOff(): boolean {
    return this.status === 503 && this.code === 'file_sync_disabled';
  }

  /** Whether the same request may do better later. */
  get isTemporary(): boolean {
    return !this.isSwitchedOff && (this.status === 408 || this.status === 429 || this.status >= 500);
  }
}

export interface TryOptions {
  /** Before the second try; before the third, it is four times as long. */
  readonly pauseMs: number;
  /** Ends what is under way. */
  readonly signal: AbortSignal;
}

/** Repeats what fails for a moment: a broken connection, or a service that is busy. */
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
