/** Applies results in the order in which their work was begun, whichever is done first. */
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
      // A failed result may be here long before its turn.
      await before;
      this.onError(error);
    });
  }

  /** Ends when nothing waits any more, what is added meanwhile included. */
  async drain(): Promise<void> {
    let last: Promise<void>;
    do {
      last = this.#last;
      await last;
    } while (last !== this.#last);
  }
}
