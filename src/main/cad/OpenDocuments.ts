import { DocumentHolders, type PortReport } from './DocumentHolders';
import { resolveDocuments, sameDocument } from './documents';
import { BridgeError } from './requests/bridgeRequest';
import type { LockPriority, PortLocks } from './requests/PortLocks';
import { scanPorts } from './requests/portRequest';

/** A running program whose bridge responds. */
export interface RunningProgram {
  readonly port: number;
  readonly documents: readonly { readonly path: string; readonly revision: string | null }[];
}

/** The program that has a document open. */
export interface HolderOf<Program extends RunningProgram> {
  readonly instance: Program;
  readonly document: Program['documents'][number];
  readonly port: number;
}

export function holderAmong<Program extends RunningProgram>(
  programs: readonly Program[],
  path: string,
): HolderOf<Program> | null {
  for (const instance of programs) {
    const document = instance.documents.find((open) => sameDocument(open.path, path));
    if (document) return { instance, document, port: instance.port };
  }
  return null;
}

interface Programs<Program> {
  /** The program's name as shown to users. */
  readonly name: string;
  readonly ports: readonly number[];
  readonly locks: PortLocks;
  /** Returns null if another program responds on the port. Throws `BridgeError`. */
  readonly programAt: (port: number) => Promise<Program | null>;
  /** Message for the user if no program has the document open. */
  readonly notOpen: string;
}

/** Finds the open documents of all running instances of one CAD program. Paths must be absolute. */
export class OpenDocuments<Program extends RunningProgram> {
  readonly #holders: DocumentHolders<HolderOf<Program>>;

  constructor(private readonly programs: Programs<Program>) {
    const { ports, locks } = programs;
    this.#holders = new DocumentHolders({
      ports,
      ask: (port, path) => this.#ask(port, path),
      withLock: locks.withLock.bind(locks),
    });
  }

  /** Emitted with the path of a document whose status or port has changed. */
  get changed() {
    return this.#holders.changed;
  }

  get locks(): PortLocks {
    return this.programs.locks;
  }

  /** Returns the running programs, ordered by port. */
  list(): Promise<readonly Program[]> {
    return scanPorts(this.programs.ports, (port) => this.#programAt(port));
  }

  /** Returns what the program on one port reports, or null if there is none. */
  at(path: string, port: number): Promise<PortReport<HolderOf<Program>> | null> {
    return this.#holders.at(path, port);
  }

  /** Returns whether a program has the document open. This may change at any time. */
  find(path: string): ReturnType<DocumentHolders<HolderOf<Program>>['find']> {
    return this.#holders.find(path);
  }

  /**
   * Runs the task in the program that has the document open, like `DocumentHolders.whileOpen`. Throws
   * `BridgeError` if no program has it open or the program can't be asked. Nothing has been sent in these
   * cases.
   */
  async whileOpen<Result>(
    path: string,
    task: (holder: HolderOf<Program>) => Promise<Result>,
    priority?: LockPriority,
    doing?: string,
  ): Promise<Result> {
    const held = await this.#holders.whileOpen(path, task, priority, doing);
    if (held.status === 'open') return held.result;
    if (held.status === 'closed') throw new BridgeError('offline', 0, this.programs.notOpen);
    throw new BridgeError(held.status === 'waiting' ? 'busy' : 'unreachable', 0, held.message);
  }

  async #programAt(port: number): Promise<Program | null> {
    const instance = await this.programs.programAt(port);
    await resolveDocuments(instance?.documents.map(({ path }) => path) ?? []);
    return instance;
  }

  async #ask(port: number, path: string): Promise<PortReport<HolderOf<Program>> | null> {
    try {
      const instance = await this.#programAt(port);
      if (!instance) return null;
      const holder = holderAmong([instance], path);
      return holder ? { status: 'open', holder } : { status: 'closed' };
    } catch (error) {
      const isThere = error instanceof BridgeError && error.status === 0 && error.code !== 'unreachable';
      const message = `${this.programs.name} doesn’t answer at the moment. Try again once it does.`;
      return isThere ? { status: 'unreachable', message } : null;
    }
  }
}
