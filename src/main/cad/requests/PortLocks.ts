import type { LongTask } from '../../../shared/cad/live';
import { Notice, type Stop } from '../../../shared/lifecycle';

export type LockPriority = 'normal' | 'high';

/**
 * Time in ms after which a running task is reported to users. Shorter tasks end before anyone could read
 * about them.
 */
const LONG_MS = 3000;

/**
 * Number of tasks with high priority that may overtake a waiting one with normal priority. Otherwise a user
 * who works without a pause would never see changes that were made in the program.
 */
const MAX_OVERTAKING = 3;

/** Tasks that wait for a port, by priority. Each function starts its task. */
interface Queue extends Readonly<Record<LockPriority, (() => void)[]>> {
  /** Number of tasks that have overtaken the first one in `normal`. */
  overtaking: number;
}

/**
 * Runs the tasks for each port one after the other, because a CAD program does one thing at a time. Tasks
 * with high priority, which a user is waiting for, go before the others, but don't interrupt a running one.
 * The locks are not re-entrant: a task that requests the lock of its own port again waits forever.
 */
export class PortLocks {
  /** Emitted when a task has taken long enough to be reported to users, and with null when it ends. */
  readonly long = new Notice<[port: number, task: LongTask | null]>();
  readonly #queues = new Map<number, Queue>();
  readonly #long = new Map<number, LongTask>();

  longTaskAt(port: number): LongTask | null {
    return this.#long.get(port) ?? null;
  }

  withLock<Result>(
    port: number,
    task: () => Promise<Result>,
    priority: LockPriority = 'normal',
    /** Description for users who have to wait for the task, such as "exporting the 3D model". */
    doing = 'working',
  ): Promise<Result> {
    return new Promise<Result>((resolve, reject) => {
      const start = () => {
        const end = this.#watch(port, doing);
        // A task that throws synchronously must release its port like one that rejects.
        new Promise<Result>((settle) => settle(task())).then(resolve, reject).finally(() => {
          end();
          this.#next(port);
        });
      };
      const queue = this.#queues.get(port);
      if (queue) queue[priority].push(start);
      else {
        this.#queues.set(port, { high: [], normal: [], overtaking: 0 });
        start();
      }
    });
  }

  #watch(port: number, what: string): Stop {
    const since = new Date().toISOString();
    const timer = setTimeout(() => this.#noteLong(port, { what, since }), LONG_MS).unref();
    return () => {
      clearTimeout(timer);
      if (this.#long.has(port)) this.#noteLong(port, null);
    };
  }

  #noteLong(port: number, task: LongTask | null): void {
    if (task) this.#long.set(port, task);
    else this.#long.delete(port);
    this.long.emit(port, task);
  }

  #next(port: number): void {
    const queue = this.#queues.get(port);
    if (!queue) return;
    const { high, normal, overtaking } = queue;
    const isHigh = high.length > 0 && (normal.length === 0 || overtaking < MAX_OVERTAKING);
    queue.overtaking = isHigh && normal.length > 0 ? overtaking + 1 : 0;
    const start = (isHigh ? high : normal).shift();
    if (start) start();
    else this.#queues.delete(port);
  }
}
