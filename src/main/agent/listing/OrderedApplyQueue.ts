/** Applies results in the order in which they were added, regardless of which promise settles first. */
export class OrderedApplyQueue<Result> {
  #last: Promise<void> = Promise.resolve();

  constructor(
    readonly apply: (result: Result) => void | Promise<void>,
    readonly onError: (error: unknown) => void = () => {},
  ) {}

  add(result: Promise<Result>): void {
    const before = this.#last;
    const applied = Promise.all([result, before]).then(([value]) => this.apply(value));
    this.#last = applied.catch(async (error) => {
      // The result may fail long before its turn.
      await before;
      this.onError(error);
    });
  }

  /** Resolves when all results have been applied, including those added in the meantime. */
  async drain(): Promise<void> {
    let last: Promise<void>;
    do {
      last = this.#last;
      await last;
    } while (last !== this.#last);
  }
}
