import type { ArchicadInstance } from '../instances';

/** Maximum time in ms from the start of Archicad until the project is open. */
export const OPENING_LIMIT_MS = 240_000;
const EMPTY_LIMIT_MS = 60_000;

type Pids = readonly number[];

/**
 * An Archicad that was started with a project and hasn't opened it yet. The system doesn't report which
 * running instance that is, so it is derived from the processes and ports that have appeared since the start.
 */
export class ArchicadLaunch {
  readonly #portsBefore: Set<number>;
  readonly #emptyPorts: Set<number>;
  /** Whether each process that was already running had a port. */
  readonly #isPaired: boolean;
  readonly #fresh = new Set<number>();
  #forgotten = 0;

  constructor(
    readonly at: number,
    private readonly pidsBefore: Pids,
    instancesBefore: readonly ArchicadInstance[],
    /**
     * Whether a new instance was requested. Otherwise the system may have passed the project to an Archicad
     * that was already running.
     */
    readonly isSeparate: boolean,
    /** Whether this launch repeats one whose Archicad ended before it had opened the project. */
    readonly isRelaunch: boolean,
    /** Whether Dolva has found an installed Archicad. If not, the system may still know one. */
    private readonly isInstalled: boolean,
  ) {
    this.#portsBefore = new Set(instancesBefore.map(({ port }) => port));
    this.#emptyPorts = new Set(instancesBefore.filter(({ empty }) => empty).map(({ port }) => port));
    this.#isPaired = this.#portsBefore.size === pidsBefore.length;
  }

  /**
   * Forgets the ports of earlier instances that have ended, because the launched Archicad may get one of them. A
   * busy instance can be missing in the list as well. A port is therefore only forgotten if as many processes
   * have ended as ports are missing: in doubt, the launched Archicad stays open, and the user's own is never
   * quit. Call this at every check.
   */
  forgetEnded(instances: readonly ArchicadInstance[], running: Pids | null): void {
    if (running === null || !this.#isPaired) return;
    const listed = new Set(instances.map(({ port }) => port));
    const missing = [...this.#portsBefore].filter((port) => !listed.has(port));
    const ended = this.pidsBefore.filter((pid) => !running.includes(pid)).length - this.#forgotten;
    if (missing.length !== ended) return;
    this.#forgotten += missing.length;
    for (const port of missing) {
      this.#portsBefore.delete(port);
      this.#emptyPorts.delete(port);
    }
  }

  /**
   * Records processes that have started since the launch. Call this at every check, because some of them may
   * end soon.
   */
  notice(running: Pids): void {
    for (const pid of running) if (!this.pidsBefore.includes(pid)) this.#fresh.add(pid);
  }

  /** Whether the processes of this launch were seen and have all ended. */
  isGone(running: Pids): boolean {
    const own = this.#processes(running);
    return own.length > 0 && !own.some((pid) => running.includes(pid));
  }

  /** Whether there is no sign that the system has started an Archicad. */
  isWithoutArchicad(instances: readonly ArchicadInstance[], running: Pids | null): boolean {
    if (this.isInstalled || running === null) return false;
    this.notice(running);
    return instances.length + running.length + this.#fresh.size === 0;
  }

  /**
   * Whether the launched Archicad may still open the project. `running` is null if the system can't list the
   * processes.
   */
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

  /**
   * Returns how the project got into the Archicad that has it open: it was held there before, a new instance
   * was launched, or an empty instance took it.
   */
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
