import { Notice } from '../../shared/lifecycle';
import { DocumentMap } from './DocumentMap';
import type { LockPriority } from './PortLocks';

/** What the program on one port says of a document. */
export type HeldThere<Holder> =
  | { readonly status: 'open'; readonly holder: Holder }
  | { readonly status: 'closed' }
  /** It shows a dialog or waits for input, and takes no requests until its user has answered. */
  | { readonly status: 'waiting'; readonly message: string }
  /** It runs, but nobody knows what it has open. */
  | { readonly status: 'unreachable'; readonly message: string };

/** Whether a program has a document open. Whoever only knows that nobody said so has no answer. */
export type Held<Holder> =
  | Exclude<HeldThere<Holder>, { readonly status: 'closed' }>
  | { readonly status: 'closed'; readonly isProgramRunning: boolean };

export type NotHeld = Exclude<Held<never>, { readonly status: 'open' }>;

/** Ends a task of `whileOpen` that can't be sure of what it read; `whileOpen` answers what the program said. */
class NotOpenAnyMore extends Error {
  constructor(readonly there: Exclude<HeldThere<never>, { readonly status: 'open' }> | null) {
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
    doing?: string,
  ) => Promise<Result>;
}

/** What was last found of a document, and on which port. */
interface Known {
  readonly status: Held<never>['status'];
  readonly port: number | null;
}

/**
 * Which running program has a document open. The one that had it last is asked first, and only it: a second one
 * that hangs must not hold up work in the first. Paths are expanded ones.
 */
export class DocumentHolders<Holder extends { readonly port: number }> {
  /** Somebody found it otherwise than it was known: whoever follows the document looks at once. */
  readonly changed = new Notice<[path: string]>();
  readonly #known = new DocumentMap<Known>();

  constructor(private readonly programs: Programs<Holder>) {}

  /** What the program on one port says; null when there is none. */
  at(path: string, port: number): Promise<HeldThere<Holder> | null> {
    return this.programs.ask(port, path);
  }

  /** What was so a moment ago. Whoever reads or changes something in the document calls `whileOpen`. */
  async find(path: string): Promise<Held<Holder>> {
    const last = this.#known.get(path)?.port ?? null;
    const there = last === null ? null : await this.programs.ask(last, path);
    if (last === null || !there || there.status === 'closed') return this.#search(path);
    this.#note(path, { status: there.status, port: last });
    return there;
  }

  /**
   * Runs the task in the program that has the document open, under its port's lock. The program is asked again
   * once the lock is there: while others had it, its user may have opened another document. `doing` is for
   * whoever has to wait meanwhile, such as "exporting the 3D model".
   */
  async whileOpen<Result>(
    path: string,
    task: (holder: Holder) => Promise<Result>,
    priority?: LockPriority,
    doing?: string,
  ): Promise<{ readonly status: 'open'; readonly result: Result } | NotHeld> {
    const runAt = (port: number) => this.#runAt(port, path, task, priority, doing);
    const last = this.#known.get(path)?.port ?? null;
    const there = last === null ? null : await runAt(last);
    if (there && there.status !== 'closed') return there;
    const found = await this.#search(path);
    if (found.status !== 'open') return found;
    return (await runAt(found.holder.port)) ?? { status: 'closed', isProgramRunning: false };
  }

  /**
   * For the end of a task of `whileOpen` that took several requests: its user may have opened another document in
   * between, so nothing that was read is kept or written before this. Throws when the document isn't open there.
   */
  async confirm(path: string, port: number): Promise<void> {
    const there = await this.at(path, port);
    if (there?.status !== 'open') throw new NotOpenAnyMore(there);
  }

  /** A program has just opened it there. */
  note(path: string, port: number): void {
    this.#note(path, { status: 'open', port });
  }

  #note(path: string, now: Known): void {
    const before = this.#known.get(path);
    this.#known.set(path, now);
    if (before && (before.status !== now.status || before.port !== now.port)) this.changed.emit(path);
  }

  #runAt<Result>(
    port: number,
    path: string,
    task: (holder: Holder) => Promise<Result>,
    priority?: LockPriority,
    doing?: string,
  ): Promise<{ readonly status: 'open'; readonly result: Result } | NotHeld | null> {
    const attempt = async () => {
      const there = await this.programs.ask(port, path);
      if (there && there.status !== 'closed') this.#note(path, { status: there.status, port });
      return there?.status === 'open'
        ? ({ status: 'open', result: await task(there.holder) } as const)
        : there;
    };
    const run = async () => {
      const there = await attempt().catch((error: unknown) => {
        if (error instanceof NotOpenAnyMore) return error.there;
        throw error;
      });
      return there?.status === 'closed' ? ({ status: 'closed', isProgramRunning: true } as const) : there;
    };
    return this.programs.withLock(port, run, priority, doing);
  }

  /** Ends with the first that has it; where none has, one that can't say may be the one. */
  async #search(path: string): Promise<Held<Holder>> {
    const { ports, ask } = this.programs;
    let waiting: HeldThere<Holder> | null = null;
    let unreachable: HeldThere<Holder> | null = null;
    let isProgramRunning = false;
    const open = await firstOf(ports, async (port) => {
      const there = await ask(port, path).catch(() => null);
      isProgramRunning ||= there !== null;
      if (there?.status === 'waiting') waiting = there;
      if (there?.status === 'unreachable') unreachable = there;
      return there?.status === 'open' ? there : null;
    });
    this.#note(path, { status: open ? 'open' : 'closed', port: open?.holder.port ?? null });
    return open ?? waiting ?? unreachable ?? { status: 'closed', isProgramRunning };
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
