import { DocumentMap } from './DocumentMap';
import type { LockPriority } from './PortLocks';

/** What the program on one port says of a document. */
export type HeldThere<Holder> =
  | { readonly is: 'open'; readonly holder: Holder }
  | { readonly is: 'closed' }
  /** It shows a dialog or waits for input, and takes no requests until its user has answered. */
  | { readonly is: 'waiting'; readonly message: string }
  /** It runs, but nobody knows what it has open. */
  | { readonly is: 'unreachable'; readonly message: string };

/** Whether a program has a document open. Whoever only knows that nobody said so has no answer. */
export type Held<Holder> =
  | Exclude<HeldThere<Holder>, { readonly is: 'closed' }>
  | { readonly is: 'closed'; readonly isProgramRunning: boolean };

export type NotHeld = Exclude<Held<never>, { readonly is: 'open' }>;

/** Ends a task of `whileOpen` that can't be sure of what it read; `whileOpen` answers what the program said. */
class NotOpenAnyMore extends Error {
  constructor(readonly there: Exclude<HeldThere<never>, { readonly is: 'open' }> | null) {
    super('The document is no longer open there.');
  }
}

interface Programs<Holder> {
  readonly ports: readonly number[];
  /** Null when no such program answers on the port. */
  readonly ask: (port: number, path: string) => Promise<HeldThere<Holder> | null>;
  readonly withLock: <Result>(
    port: number,
    task: () => Promise<Result>,
    priority?: LockPriority,
  ) => Promise<Result>;
}

/**
 * Which running program has a document open. The one that had it last is asked first, and only it: a second one
 * that hangs must not hold up work in the first. Paths are expanded ones.
 */
export class DocumentHolders<Holder extends { readonly port: number }> {
  readonly #lastPorts = new DocumentMap<number>();

  constructor(private readonly programs: Programs<Holder>) {}

  /** What was so a moment ago. Whoever reads or changes something in the document calls `whileOpen`. */
  async find(path: string): Promise<Held<Holder>> {
    const last = this.#lastPorts.get(path);
    const there = last === undefined ? null : await this.programs.ask(last, path);
    return there && there.is !== 'closed' ? there : this.#search(path);
  }

  /**
   * Runs the task in the program that has the document open, under its port's lock. The program is asked again
   * once the lock is there: while others had it, its user may have opened another document.
   */
  async whileOpen<Result>(
    path: string,
    task: (holder: Holder) => Promise<Result>,
    priority?: LockPriority,
  ): Promise<{ readonly is: 'open'; readonly result: Result } | NotHeld> {
    const last = this.#lastPorts.get(path);
    const there = last === undefined ? null : await this.#runAt(last, path, task, priority);
    if (there && there.is !== 'closed') return there;
    const found = await this.#search(path);
    if (found.is !== 'open') return found;
    const { port } = found.holder;
    return (await this.#runAt(port, path, task, priority)) ?? { is: 'closed', isProgramRunning: false };
  }

  /**
   * For the end of a task of `whileOpen` that took several requests: its user may have opened another document in
   * between, so nothing that was read is kept or written before this. Throws when the document isn't open there.
   */
  async confirm(path: string, port: number): Promise<void> {
    const there = await this.programs.ask(port, path);
    if (there?.is !== 'open') throw new NotOpenAnyMore(there);
  }

  /** A program has just opened it there. */
  note(path: string, port: number): void {
    this.#lastPorts.set(path, port);
  }

  #runAt<Result>(
    port: number,
    path: string,
    task: (holder: Holder) => Promise<Result>,
    priority?: LockPriority,
  ): Promise<{ readonly is: 'open'; readonly result: Result } | NotHeld | null> {
    const attempt = async () => {
      const there = await this.programs.ask(port, path);
      return there?.is === 'open' ? ({ is: 'open', result: await task(there.holder) } as const) : there;
    };
    const run = async () => {
      const there = await attempt().catch((error: unknown) => {
        if (error instanceof NotOpenAnyMore) return error.there;
        throw error;
      });
      return there?.is === 'closed' ? ({ is: 'closed', isProgramRunning: true } as const) : there;
    };
    return this.programs.withLock(port, run, priority);
  }

  /** Ends with the first that has it; where none has, one that can't say may be the one. */
  async #search(path: string): Promise<Held<Holder>> {
    const { ports, ask } = this.programs;
    let waiting: HeldThere<Holder> | null = null;
    let isProgramRunning = false;
    const open = await firstOf(ports, async (port) => {
      const there = await ask(port, path).catch(() => null);
      isProgramRunning ||= there !== null;
      if (there?.is === 'waiting') waiting = there;
      return there?.is === 'open' ? there : null;
    });
    if (open) {
      this.#lastPorts.set(path, open.holder.port);
      return open;
    }
    return waiting ?? { is: 'closed', isProgramRunning };
  }
}

/** The first answer that isn't null, without waiting for the others; null once all have none. */
function firstOf<Item, Answer>(
  items: readonly Item[],
  ask: (item: Item) => Promise<Answer | null>,
): Promise<Answer | null> {
  return new Promise((resolve, reject) => {
    const all = items.map(async (item) => {
      const answer = await ask(item);
      if (answer !== null) resolve(answer);
    });
    Promise.all(all).then(() => resolve(null), reject);
  });
}
