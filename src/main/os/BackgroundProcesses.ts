import { signal } from './processTree';

const LOOK_EVERY_MS = 5000;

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
    this.#timer ??= setInterval(() => this.#forgetEnded(), LOOK_EVERY_MS).unref();
  }

  /** Asks what a run has left to end; without a run id, what any has. It may hold somebody's unsaved work. */
  end(runId?: string): void {
    for (const [group, run] of this.#groups) {
      if (!runId || run === runId) signal(-group, 'SIGTERM');
    }
  }

  /** Once a group is empty, the system may give its number to a stranger. */
  #forgetEnded(): void {
    for (const group of this.#groups.keys()) {
      if (!signal(-group, 0)) this.#groups.delete(group);
    }
    if (this.#groups.size > 0) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }
}
