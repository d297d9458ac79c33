/** Ends what a call began. A second call does nothing. */
export type Stop = () => void;

const openOwners = new Set<Owner>();

/** The owners that still hold something; a test that leaves one behind fails. */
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
 * Holds whatever must be closed again: listeners, watchers, timers, processes. Give each to its owner on
 * the line that opens it. They end in reverse order, as later ones may lean on earlier ones.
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

/** Something that others can follow. Listeners are called in the order in which they were added. */
export class Notice<Args extends readonly unknown[] = []> {
  readonly #listeners = new Set<{ readonly call: (...args: Args) => void }>();

  readonly on = (listener: (...args: Args) => void): Stop => {
    // An own record each time, so that the same function can follow twice and stop once.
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

  /** A listener that throws keeps nothing from the others; its error comes after them. */
  emit(...args: Args): void {
    callEach([...this.#listeners].map((listener) => () => listener.call(...args)));
  }
}

/** A notice whose sender goes on only when no listener objects. */
export class Question {
  #refused = false;

  get refused(): boolean {
    return this.#refused;
  }

  refuse(): void {
    this.#refused = true;
  }
}

/** Asks every listener; true when none objects. */
export function isAgreed(notice: Notice<[Question]>): boolean {
  const question = new Question();
  notice.emit(question);
  return !question.refused;
}
