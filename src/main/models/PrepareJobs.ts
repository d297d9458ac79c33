import type { PrepareResult } from '../../shared/records/models';

interface PrepareJob {
  readonly controller: AbortController;
  readonly promise: Promise<PrepareResult>;
}

/** Runs at most one preparation per file. Later requests for the same file get the same result. */
export class PrepareJobs {
  readonly #jobs = new Map<string, PrepareJob>();

  run(path: string, start: (signal: AbortSignal) => Promise<PrepareResult>): Promise<PrepareResult> {
    const running = this.#jobs.get(path);
    if (running) return running.promise;
    const controller = new AbortController();
    const promise = start(controller.signal).finally(() => {
      // A cancelled job may still be running when the next one has already started.
      if (this.#jobs.get(path) === job) this.#jobs.delete(path);
    });
    const job: PrepareJob = { controller, promise };
    this.#jobs.set(path, job);
    return promise;
  }

  /**
   * Aborts a job. The next request starts a new one at once, although the old one may still run for a while.
   */
  cancel(path: string): void {
    const job = this.#jobs.get(path);
    this.#jobs.delete(path);
    job?.controller.abort();
  }
}
