import { guardGroup, leaveGroup } from './orphanGuard';
import { signal } from './processTree';

const LOOK_EVERY_MS = 5000;
const TIME_TO_SAVE_MS = 2000;

/**
 * What commands have left running after their own end, such as a server that was started with "&". Found by
 * its process group, which Windows doesn't have.
 */
export class BackgroundProcesses {
  /** The run that each group belongs to. */
  readonly #groups = new Map<number, string>();
  #timer: NodeJS.Timeout | undefined;

  constructor(readonly platform: NodeJS.Platform) {}

  /** Takes note of what a command has left, given the id that its own process had. */
  follow(pid: number | null, runId: string): void {
    if (pid === null || this.platform === 'win32' || !signal(-pid, 0)) return;
    this.#groups.set(pid, runId);
    guardGroup(pid);
    this.#timer ??= setInterval(() => this.#forgetEnded(), LOOK_EVERY_MS).unref();
  }

  /**
   * Ends what a run has left; without a run id, what any has. It may hold somebody's unsaved work, so it is asked
   * first. Should this process end meanwhile, the guard insists in its place.
   */
  end(runId?: string): void {
    const asked = [...this.#groups].flatMap(([group, run]) => (!runId || run === runId ? group : []));
    for (const group of asked) signal(-group, 'SIGTERM');
    setTimeout(() => {
      this.#forgetEnded();
      for (const group of asked) if (this.#groups.has(group)) signal(-group, 'SIGKILL');
    }, TIME_TO_SAVE_MS).unref();
  }

  /** Once a group is empty, the system may give its number to a stranger. */
  #forgetEnded(): void {
    for (const group of this.#groups.keys()) {
      if (signal(-group, 0)) continue;
      this.#groups.delete(group);
      leaveGroup(group);
    }
    if (this.#groups.size > 0) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }
}
