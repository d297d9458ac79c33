export type LockPriority = 'normal' | 'high';

interface Waiting {
  readonly priority: LockPriority;
  readonly start: () => void;
}

/**
 * A CAD program does one thing at a time, so what must not be interleaved takes its port's lock. Tasks with
 * high priority, those that somebody waits for, overtake the others that wait, never the one that runs. Not
 * re-entrant: a task that asks for its own port again waits for itself.
 */
export class PortLocks {
  readonly #queues = new Map<number, Waiting[]>();

  withLock<Result>(
    port: number,
    task: () => Promise<Result>,
    priority: LockPriority = 'normal',
  ): Promise<Result> {
    return new Promise<Result>((resolve, reject) => {
      const start = () => {
        // A task that throws at once must free its port like one that rejects.
        new Promise<Result>((settle) => settle(task())).then(resolve, reject).finally(() => this.#next(port));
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

  #next(port: number): void {
    const next = this.#queues.get(port)?.shift();
    if (next) next.start();
    else this.#queues.delete(port);
  }
}
