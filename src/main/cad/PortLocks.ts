import type { LongTask } from '../../shared/cad/live';
import { Notice, type Stop } from '../../shared/lifecycle';

export type LockPriority = 'normal' | 'high';

/**
 * Time in ms after which a running task is reported to users. Shorter tasks end before anyone could read
 * about them.
 */
const LONG_MS = 3000;

interface Waiting {
  readonly priority: LockPriority;
  readonly start: () => void;
}

/**
 * Runs the tasks for each port one after the other, because a CAD program does one thing at a time. Tasks
 * with high priority, which a user is waiting for, go before all other waiting tasks, but don't interrupt a
 * running one. The locks are not re-entrant: a task that requests the lock of its own port again waits
 * forever.
 */
export class PortLocks {
  /** Emitted when a task has taken long enough to be reported to users, and with null when it ends. */
  readonly long = new Notice<[port: number, task: LongTask | null]>();
  readonly #queues = new Map<number, Waiting[]>();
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
      if (!queue) {
        this.#queues.set(port, []);
        start();
        return;
      }
      const behindHigh = queue.findIndex((waiting) => waiting.priority !== 'high');
      queue.splice(priority === 'high' && behindHigh >= 0 ? behindHigh : queue.length, 0, {
        priority,
        start,
      });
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
    const next = this.#queues.get(port)?.shift();
    if (next) next.start();
    else this.#queues.delete(port);
  }
}
