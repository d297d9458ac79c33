import { answerRequests } from '../answerRequests';

export const sums = {
  add: (a: number, b: number) => a + b,
  async addLate(a: number, b: number, afterMs: number) {
    await new Promise((resolve) => setTimeout(resolve, afterMs));
    return a + b;
  },
  refuse: (reason: string) => {
    throw new Error(reason);
  },
  /** Blocks the worker forever. */
  hang: () => {
    for (;;);
  },
  crash: () =>
    new Promise<never>(() => {
      setImmediate(() => {
        throw new Error('out of memory');
      });
    }),
  pid: () => process.pid,
};

answerRequests(sums);
