import type { ArchicadInstance } from './parts';

/** How long an Archicad may take from its start until the project is open. */
export const OPENING_LIMIT_MS = 240_000;
const EMPTY_LIMIT_MS = 60_000;

type Pids = readonly number[];

/**
 * An Archicad that was started with a project and hasn't opened it yet. Nothing tells which of the running ones
 * it is, so that is read from what has come since.
 */
export class ArchicadLaunch {
  readonly #portsBefore: ReadonlySet<number>;
  readonly #emptyPorts: ReadonlySet<number>;
  readonly #fresh = new Set<number>();

  constructor(
    readonly at: number,
    private readonly pidsBefore: Pids,
    instancesBefore: readonly ArchicadInstance[],
    /** Else the system may have handed the project to an Archicad that already ran. */
    readonly isSeparate: boolean,
    /** The one before it died on the way. */
    readonly isRelaunch: boolean,
  ) {
    this.#portsBefore = new Set(instancesBefore.map(({ port }) => port));
    this.#emptyPorts = new Set(instancesBefore.filter(({ empty }) => empty).map(({ port }) => port));
  }

  /** Takes note of processes that came since; with each look at them, as some may soon end. */
  notice(running: Pids): void {
    for (const pid of running) if (!this.pidsBefore.includes(pid)) this.#fresh.add(pid);
  }

  /** Its processes were seen, and have all ended. */
  isGone(running: Pids): boolean {
    const own = this.#processes(running);
    return own.length > 0 && !own.some((pid) => running.includes(pid));
  }

  /** `running` is null when the system would not tell. */
  isOnItsWay(instances: readonly ArchicadInstance[], running: Pids | null, now: number): boolean {
    const age = now - this.at;
    if (running && this.#processes(running).length > 0) {
      if (this.isGone(running)) return false;
    } else if (age > OPENING_LIMIT_MS) return false;
    const launched = this.instanceAmong(instances);
    if (!launched || launched.busy) return true;
    const hasProject = launched.projectPath !== null || launched.projectName !== null;
    return !hasProject && !(launched.empty && age > EMPTY_LIMIT_MS);
  }

  instanceAmong(instances: readonly ArchicadInstance[]): ArchicadInstance | null {
    const isOwn = ({ port }: ArchicadInstance) =>
      !this.#portsBefore.has(port) || (!this.isSeparate && this.#emptyPorts.has(port));
    return instances.find(isOwn) ?? null;
  }

  /** What it took to open the project in the Archicad that has it now. */
  openedIn(port: number): 'held' | 'launched' | 'emptyInstance' {
    if (this.#emptyPorts.has(port)) return 'emptyInstance';
    return this.#portsBefore.has(port) ? 'held' : 'launched';
  }

  #processes(running: Pids): Pids {
    this.notice(running);
    if (this.#fresh.size > 0) return [...this.#fresh];
    return this.isSeparate ? [] : this.pidsBefore;
  }
}
