/**
 * Runs tasks one after another. A failed task rejects only its own promise and doesn't stop the next ones.
 */
export class Chain {
  #last: Promise<unknown> = Promise.resolve();

  run<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = this.#last.then(task);
    this.#last = result.catch(() => {});
    return result;
  }
}
