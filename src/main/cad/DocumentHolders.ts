import { Notice } from '../../shared/lifecycle';
import { DocumentMap } from './DocumentMap';
import type { LockPriority } from './requests/PortLocks';

/** What the program on one port reports about a document. */
export type PortReport<Holder> =
  | { readonly status: 'open'; readonly holder: Holder }
  | { readonly status: 'closed' }
  /** The program shows a dialog or waits for input. It accepts no requests until the user has responded. */
  | { readonly status: 'waiting'; readonly message: string }
  /** The program is running, but doesn't report which documents it has open. */
  | { readonly status: 'unreachable'; readonly message: string };

/** Whether any running program has a document open. "closed" is only reported if that is certain. */
export type Held<Holder> =
  | Exclude<PortReport<Holder>, { readonly status: 'closed' }>
  | { readonly status: 'closed'; readonly isProgramRunning: boolean };

export type NotHeld = Exclude<Held<never>, { readonly status: 'open' }>;

/**
 * Thrown to end a task of `whileOpen` whose results may come from another document. `whileOpen` then returns
 * the status that the program reported.
 */
class NotOpenAnyMore extends Error {
  constructor(readonly report: Exclude<PortReport<never>, { readonly status: 'open' }> | null) {
    super('The document is no longer open in this program.');
  }
}

interface Programs<Holder> {
  readonly ports: readonly number[];
  /** Returns null if no such program responds on the port. */
  readonly ask: (port: number, path: string) => Promise<PortReport<Holder> | null>;
  readonly withLock: <Result>(
    port: number,
    task: () => Promise<Result>,
    priority?: LockPriority,
    doing?: string,
  ) => Promise<Result>;
}

/** Last known status of a document, and the port of the program that had it open. */
interface Known {
  readonly status: Held<never>['status'];
  readonly port: number | null;
}

/**
 * Finds the running program that has a document open. The program that had it last is asked first, and the
 * others only if it no longer does, so that another program that hangs doesn't delay the request. Paths must
 * be absolute.
 */
export class DocumentHolders<Holder extends { readonly port: number }> {
  /**
   * Emitted when the status or port of a document has changed. Links to the document then check it at once.
   */
  readonly changed = new Notice<[path: string]>();
  readonly #known = new DocumentMap<Known>();

  constructor(private readonly programs: Programs<Holder>) {}

  /** Returns what the program on one port reports, or null if there is none. */
  at(path: string, port: number): Promise<PortReport<Holder> | null> {
    return this.programs.ask(port, path);
  }

  /**
   * Returns the current status, which may change at any time. To read or change the document, call
   * `whileOpen`.
   */
  async find(path: string): Promise<Held<Holder>> {
    const last = this.#known.get(path)?.port ?? null;
    const report = last === null ? null : await this.programs.ask(last, path);
    if (last === null || !report || report.status === 'closed') return this.#search(path);
    this.#note(path, { status: report.status, port: last });
    return report;
  }

  /**
   * Runs the task in the program that has the document open, while holding the lock of its port. The program
   * is asked again once the lock is held, because the user may have opened another document in the meantime.
   * `doing` is shown to users who have to wait, such as "exporting the 3D model".
   */
  async whileOpen<Result>(
    path: string,
    task: (holder: Holder) => Promise<Result>,
    priority?: LockPriority,
    doing?: string,
  ): Promise<{ readonly status: 'open'; readonly result: Result } | NotHeld> {
    const runAt = (port: number) => this.#runAt(port, path, task, priority, doing);
    const last = this.#known.get(path)?.port ?? null;
    const outcome = last === null ? null : await runAt(last);
    if (outcome && outcome.status !== 'closed') return outcome;
    const found = await this.#search(path);
    if (found.status !== 'open') return found;
    return (await runAt(found.holder.port)) ?? { status: 'closed', isProgramRunning: false };
  }

  /**
   * Throws if the program no longer has the document open. A task of `whileOpen` that sends several requests
   * must call this before it stores any results, because the user may have opened another document between
   * two requests.
   */
  async confirm(path: string, port: number): Promise<void> {
    const report = await this.at(path, port);
    if (report?.status !== 'open') throw new NotOpenAnyMore(report);
  }

  /** Records that a program has just opened the document. */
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
      const report = await this.programs.ask(port, path);
      if (report && report.status !== 'closed') this.#note(path, { status: report.status, port });
      return report?.status === 'open'
        ? ({ status: 'open', result: await task(report.holder) } as const)
        : report;
    };
    const run = async () => {
      const outcome = await attempt().catch((error: unknown) => {
        if (error instanceof NotOpenAnyMore) return error.report;
        throw error;
      });
      return outcome?.status === 'closed' ? ({ status: 'closed', isProgramRunning: true } as const) : outcome;
    };
    return this.programs.withLock(port, run, priority, doing);
  }

  /**
   * Asks all programs and returns as soon as one has the document open. Otherwise, a program that can't
   * report its documents may have it, so its status takes precedence over "closed".
   */
  async #search(path: string): Promise<Held<Holder>> {
    const { ports, ask } = this.programs;
    let waiting: PortReport<Holder> | null = null;
    let unreachable: PortReport<Holder> | null = null;
    let isProgramRunning = false;
    const open = await firstOf(ports, async (port) => {
      const report = await ask(port, path).catch(() => null);
      isProgramRunning ||= report !== null;
      if (report?.status === 'waiting') waiting = report;
      if (report?.status === 'unreachable') unreachable = report;
      return report?.status === 'open' ? report : null;
    });
    this.#note(path, { status: open ? 'open' : 'closed', port: open?.holder.port ?? null });
    return open ?? waiting ?? unreachable ?? { status: 'closed', isProgramRunning };
  }
}

/**
 * Time in ms for which a response waits for the programs on lower ports. If two programs have a document
 * open, the one on the lower port counts, because the other may hold a copy that can't be saved.
 */
const PRECEDENCE_MS = 250;

/**
 * Resolves with the response of the first item that has one, or with null if all are null. Items that take
 * long are skipped, so that one that hangs delays nothing.
 */
function firstOf<Item, Answer>(
  items: readonly Item[],
  ask: (item: Item) => Promise<Answer | null>,
): Promise<Answer | null> {
  return new Promise((resolve, reject) => {
    /** Undefined for an item that has not responded yet. */
    const answers: (Answer | null | undefined)[] = items.map(() => undefined);
    const resolveFirst = () => resolve(answers.find((answer) => answer != null) ?? null);
    const all = items.map(async (item, at) => {
      const answer = await ask(item);
      answers[at] = answer;
      const first = answers.find((other) => other !== null);
      if (first !== undefined) resolveFirst();
      else if (answer !== null) setTimeout(resolveFirst, PRECEDENCE_MS);
    });
    Promise.all(all).then(() => resolve(null), reject);
  });
}
