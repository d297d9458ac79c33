import type { PrepareResult } from '../../shared/records/models';
import { documentKey } from './documents';
import { cancelledResult, type PrepareProgressListener, type PrepareRequest } from './prepareRequest';

const FAILURE_MS = 15_000;

export type NotOpened = { readonly ok: false; readonly result: PrepareResult };

/** A request to open a document in its program, shared by all callers that asked for it. */
export interface OpeningRequest extends Omit<PrepareRequest, 'force'> {
  /**
   * Throws the last failure again if it is recent. Call this once it is clear that the document isn't open,
   * so that a viewer that retries doesn't start the program again.
   */
  readonly failAgain: () => void;
  readonly forgetFailure: () => void;
}

/** Thrown to give up opening a document, with a message for the user. */
export class OpeningFailed extends Error {
  readonly at = Date.now();

  constructor(
    readonly status: 'failed' | 'busy' | 'app_missing' | 'document_not_open',
    message: string,
  ) {
    super(message);
  }
}

class OpeningCancelled extends Error {}

export function checkCancelled({ signal }: Pick<OpeningRequest, 'signal'>): void {
  if (signal.aborted) throw new OpeningCancelled();
}

interface Caller {
  readonly progress: PrepareProgressListener;
  readonly signal: AbortSignal | undefined;
  readonly leave: () => void;
}

/**
 * Opens a document once for all callers that ask for it. The opening is only aborted when the last of them
 * has left.
 */
class SharedOpening<Opened> {
  readonly #controller = new AbortController();
  readonly #callers = new Set<Caller>();
  readonly #result: Promise<Opened>;
  #lastProgress: Parameters<PrepareProgressListener> | null = null;

  constructor(
    private readonly cancelled: Opened,
    open: (request: Pick<OpeningRequest, 'progress' | 'signal'>) => Promise<Opened>,
    private readonly onEnd: () => void,
  ) {
    const progress: PrepareProgressListener = (...update) => {
      this.#lastProgress = update;
      for (const caller of this.#callers) caller.progress(...update);
    };
    const { signal } = this.#controller;
    this.#result = open({ progress, signal }).finally(onEnd);
  }

  join(progress: PrepareProgressListener, signal?: AbortSignal): Promise<Opened> {
    return new Promise((resolve, reject) => {
      const leave = () => {
        if (!this.#callers.delete(caller)) return;
        signal?.removeEventListener('abort', leave);
        resolve(this.cancelled);
        if (this.#callers.size > 0) return;
        this.#controller.abort();
        this.onEnd();
      };
      const caller: Caller = { progress, signal, leave };
      this.#callers.add(caller);
      signal?.addEventListener('abort', leave);
      if (this.#lastProgress) progress(...this.#lastProgress);
      this.#result.then(resolve, reject).finally(() => signal?.removeEventListener('abort', leave));
      if (signal?.aborted) leave();
    });
  }

  /**
   * Cancels the request for all callers without a signal. The others can only be cancelled by their signal.
   */
  dismissWithoutSignal(): void {
    for (const { signal, leave } of [...this.#callers]) if (!signal) leave();
  }
}

/** Opens documents in a program. Concurrent requests for the same document share one opening. */
export class SharedOpenings<Opened extends { readonly ok: true }> {
  readonly #running = new Map<string, SharedOpening<Opened | NotOpened>>();
  readonly #failures = new Map<string, OpeningFailed>();

  constructor(
    private readonly app: string,
    /** Throws `OpeningFailed` to give up. */
    private readonly open: (request: OpeningRequest) => Promise<Opened>,
  ) {}

  join(path: string, progress: PrepareProgressListener, signal?: AbortSignal): Promise<Opened | NotOpened> {
    const key = documentKey(path);
    return (this.#running.get(key) ?? this.#start(key, path)).join(progress, signal);
  }

  /** Cancels the opening for all callers that passed no signal. */
  cancel(path: string): void {
    this.#running.get(documentKey(path))?.dismissWithoutSignal();
  }

  #start(key: string, path: string): SharedOpening<Opened | NotOpened> {
    const cancelled: NotOpened = { ok: false, result: cancelledResult(path, this.app) };
    const open = async (request: Pick<OpeningRequest, 'progress' | 'signal'>) => {
      try {
        return await this.open({
          ...request,
          path,
          failAgain: () => {
            const failure = this.#failures.get(key);
            if (failure && Date.now() - failure.at < FAILURE_MS) throw failure;
          },
          forgetFailure: () => this.#failures.delete(key),
        });
      } catch (error) {
        if (error instanceof OpeningCancelled) return cancelled;
        if (!(error instanceof OpeningFailed)) throw error;
        this.#failures.set(key, error);
        const { status, message } = error;
        return { ok: false, result: { status, app: this.app, message, path } } as const;
      }
    };
    const started = new SharedOpening<Opened | NotOpened>(cancelled, open, () => {
      if (this.#running.get(key) === started) this.#running.delete(key);
    });
    this.#running.set(key, started);
    return started;
  }
}
