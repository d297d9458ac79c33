/** Ends what the function that returned it has started. A second call does nothing. */
export type Stop = () => void;

const openOwners = new Set<Owner>();

/** Returns the names of the owners that still hold something. A test that leaves one behind fails. */
export function namesOfOpenOwners(): readonly string[] {
  return [...openOwners].map((owner) => owner.name);
}

function callEach(calls: readonly (() => void)[]): void {
  const failures: unknown[] = [];
  for (const call of calls) {
    try {
      call();
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0) throw failures[0];
}

/**
 * Collects everything that has to be closed again: listeners, watchers, timers, processes. Pass each of them
 * to its owner on the line that opens it. They are closed in reverse order, because later ones may depend on
 * earlier ones.
 */
export class Owner {
  readonly #stops: Stop[] = [];
  #ended = false;

  constructor(readonly name: string) {}

  get ended(): boolean {
    return this.#ended;
  }

  own(stop: Stop): void {
    if (this.#ended) {
      stop();
      return;
    }
    this.#stops.push(stop);
    openOwners.add(this);
  }

  readonly end: Stop = () => {
    if (this.#ended) return;
    this.#ended = true;
    openOwners.delete(this);
    callEach(this.#stops.splice(0).reverse());
  };
}

/** An event that others can subscribe to. Listeners are called in the order in which they were added. */
export class Notice<Args extends readonly unknown[] = []> {
  readonly #listeners = new Set<{ readonly call: (...args: Args) => void }>();

  readonly on = (listener: (...args: Args) => void): Stop => {
    // Each subscription has a record of its own, so that the same function can subscribe twice and
    // unsubscribe once.
    const entry = { call: listener };
    this.#listeners.add(entry);
    return () => {
      this.#listeners.delete(entry);
    };
  };

  readonly once = (listener: (...args: Args) => void): Stop => {
    const stop = this.on((...args) => {
      stop();
      listener(...args);
    });
    return stop;
  };

  /** Calls all listeners, even if one of them throws. The first error is thrown afterwards. */
  emit(...args: Args): void {
    callEach([...this.#listeners].map((listener) => () => listener.call(...args)));
  }
}

/** Passed to the listeners of an event whose sender continues only if none of them refuses. */
export class Question {
  #refused = false;

  get refused(): boolean {
    return this.#refused;
  }

  refuse(): void {
    this.#refused = true;
  }
}

/** Asks all listeners. Returns true if none of them refuses. */
export function isAgreed(notice: Notice<[Question]>): boolean {
  const question = new Question();
  notice.emit(question);
  return !question.refused;
}
