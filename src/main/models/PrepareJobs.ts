import type { PrepareResult } from '../../shared/records/models';

interface PrepareJob {
  readonly controller: AbortController;
  readonly promise: Promise<PrepareResult>;
}

/** At most one preparation a file. Whoever asks for a file that is being prepared gets the same result. */
export class PrepareJobs {
  readonly #jobs = new Map<string, PrepareJob>();

  run(path: string, start: (signal: AbortSignal) => Promise<PrepareResult>): Promise<PrepareResult> {
    const running = this.#jobs.get(path);
    if (running) return running.promise;
    const controller = new AbortController();
    const promise = start(controller.signal).finally(() => {
      // A cancelled job may outlive the start of the next one.
      if (this.#jobs.get(path) === job) this.#jobs.delete(path);
    });
    const job: PrepareJob = { controller, promise };
    this.#jobs.set(path, job);
    return promise;
  }

  /** Forgets the job at once, so that the next request starts anew; it may still run for a while. */
  cancel(path: string): void {
    const job = this.#jobs.get(path);
    this.#jobs.delete(path);
    job?.controller.abort();
  }
}
