import type { RunningWorker } from './workers';

/** The functions of a worker, by name. Arguments and results are copied. */
// biome-ignore lint/suspicious/noExplicitAny: any signature is allowed; callers get the exact one.
export type WorkerCalls = { readonly [Name in string]: (...args: any[]) => unknown };

export interface WorkerRequest {
  readonly id: number;
  readonly call: string;
  readonly args: readonly unknown[];
}

export type WorkerReply =
  | { readonly id: number; readonly ok: true; readonly result: unknown }
  | { readonly id: number; readonly ok: false; readonly error: string };

export interface WorkerClientOptions {
  /** Name at the beginning of error messages, such as "index store". */
  readonly name: string;
  readonly start: () => RunningWorker;
}

/** Thrown when a worker was killed because it didn't respond in time. */
export class WorkerTimeout extends Error {
  override readonly name = 'WorkerTimeout';
}

interface Pending {
  readonly call: string;
  readonly timeoutMs: number;
  resolve(result: unknown): void;
  reject(reason: Error): void;
}

const TIMEOUT_MS = 60_000;

/**
 * Sends requests to a worker, which handles them one after another. The worker is started at the first
 * request, and again at the next request after it has ended for any reason.
 */
export class WorkerClient<Calls extends WorkerCalls> {
  readonly #options: WorkerClientOptions;
  /** Pending requests, in the order in which they were sent and will be handled. */
  readonly #pending = new Map<number, Pending>();
  #worker: RunningWorker | null = null;
  #clock: NodeJS.Timeout | undefined;
  #lastId = 0;
  #idle: (() => void) | null = null;
  #ended = false;

  constructor(options: WorkerClientOptions) {
    this.#options = options;
  }

  /**
   * Sends a request. The timeout starts when all earlier requests have been handled, so a long request
   * doesn't use up the time of those behind it.
   */
  request<Name extends keyof Calls & string>(
    call: Name,
    args: Parameters<Calls[Name]>,
    timeoutMs = TIMEOUT_MS,
  ): Promise<Awaited<ReturnType<Calls[Name]>>> {
    return new Promise((resolve, reject) => {
      if (this.#ended) throw this.#failure('stopped');
      this.#lastId += 1;
      const id = this.#lastId;
      const request: WorkerRequest = { id, call, args };
      this.#running().post(request);
      // The result has the type that is declared for the call.
      const answer = resolve as (result: unknown) => void;
      this.#pending.set(id, { call, timeoutMs, resolve: answer, reject });
      if (this.#pending.size === 1) this.#watchOldest();
    });
  }

  /** Kills the worker immediately. All pending requests are rejected. */
  kill(reason: Error = this.#failure('stopped')): void {
    const worker = this.#worker;
    this.#worker = null;
    worker?.kill();
    const waiting = [...this.#pending.values()];
    this.#pending.clear();
    this.#watchOldest();
    for (const { reject } of waiting) reject(reason);
  }

  /** Accepts no more requests, waits for the pending ones, and ends the worker. */
  async end(): Promise<void> {
    this.#ended = true;
    if (this.#pending.size > 0) {
      await new Promise<void>((resolve) => {
        this.#idle = resolve;
      });
    }
    this.kill();
  }

  #running(): RunningWorker {
    if (this.#worker) return this.#worker;
    const worker = this.#options.start();
    this.#worker = worker;
    worker.onMessage((reply) => {
      // Only `answerRequests` sends messages here.
      if (this.#worker === worker) this.#take(reply as WorkerReply);
    });
    worker.onEnd((error) => {
      if (this.#worker !== worker) return;
      this.kill(this.#failure(error === null ? 'stopped' : `failed: ${error}`));
    });
    return worker;
  }

  #take(reply: WorkerReply): void {
    const request = this.#pending.get(reply.id);
    if (!request) return;
    this.#pending.delete(reply.id);
    this.#watchOldest();
    if (reply.ok) request.resolve(reply.result);
    else request.reject(new Error(reply.error || `${this.#options.name}: ${request.call} failed`));
  }

  #watchOldest(): void {
    clearTimeout(this.#clock);
    const [oldest] = this.#pending.values();
    if (!oldest) {
      this.#idle?.();
      return;
    }
    this.#clock = setTimeout(() => {
      const [id] = this.#pending.keys();
      if (id !== undefined) this.#pending.delete(id);
      const { call, timeoutMs } = oldest;
      const seconds = Math.round(timeoutMs / 1000);
      oldest.reject(new WorkerTimeout(`${this.#options.name}: ${call} took longer than ${seconds} s`));
      this.kill();
    }, oldest.timeoutMs);
  }

  #failure(what: string): Error {
    return new Error(`${this.#options.name} ${what}`);
  }
}
