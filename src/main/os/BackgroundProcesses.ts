import { randomUUID } from 'node:crypto';
import { groupsStartedWith } from './groupsStartedWith';
import { guardGroup, leaveGroup } from './orphanGuard';
import { signal } from './processTree';

const LOOK_EVERY_MS = 5000;
const TIME_TO_SAVE_MS = 2000;

const MARK = 'DOLVA_COMMAND';

/** Goes into the environment of one command, by which is found whatever takes itself out of its process group. */
export type CommandMark = Readonly<Record<typeof MARK, string>>;

export const newCommandMark = (): CommandMark => ({ [MARK]: randomUUID() });

/**
 * What commands have left running after their own end, such as a server that was started with "&" or "setsid".
 * Found by its process group, which Windows doesn't have.
 */
export class BackgroundProcesses {
  /** The run that each group belongs to. */
  readonly #groups = new Map<number, string>();
  #timer: NodeJS.Timeout | undefined;

  constructor(readonly platform: NodeJS.Platform) {}

  /** Takes note of what a command has left, given the id that its own process had. */
  follow(pid: number | null, runId: string, mark: CommandMark): void {
    if (pid === null || this.platform === 'win32') return;
    const left = [...groupsStartedWith(`${MARK}=${mark[MARK]}`).add(pid)].filter((group) =>
      signal(-group, 0),
    );
    if (left.length === 0) return;
    for (const group of left) {
      this.#groups.set(group, runId);
      guardGroup(group);
    }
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
