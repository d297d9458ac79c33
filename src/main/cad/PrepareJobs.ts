import type { PrepareResult } from '../../shared/records/models';

interface PrepareJob {
  readonly controller: AbortController;
  readonly promise: Promise<PrepareResult>;
}

/**
 * Runs at most one preparation per file for the user, and one for the agent. Later requests for the same file
 * get the same result. The agent never joins a request of the user, which may be waiting for the agent's run
 * to end.
 */
export class PrepareJobs {
  readonly #jobs = new Map<string, PrepareJob>();
  readonly #agentJobs = new Map<string, PrepareJob>();

  run(
    path: string,
    start: (signal: AbortSignal) => Promise<PrepareResult>,
    ofAgent = false,
  ): Promise<PrepareResult> {
    const jobs = ofAgent ? this.#agentJobs : this.#jobs;
    const running = jobs.get(path);
    if (running) return running.promise;
    const controller = new AbortController();
    const promise = start(controller.signal).finally(() => {
      // A cancelled job may still be running when the next one has already started.
      if (jobs.get(path) === job) jobs.delete(path);
    });
    const job: PrepareJob = { controller, promise };
    jobs.set(path, job);
    return promise;
  }

  /**
   * Aborts a job of the user. The next request starts a new one at once, although the old one may still run
   * for a while.
   */
  cancel(path: string): void {
    const job = this.#jobs.get(path);
    this.#jobs.delete(path);
    job?.controller.abort();
  }
}
