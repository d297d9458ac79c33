import { expect, test, vi } from 'vitest';
import { type LockPriority, PortLocks } from './PortLocks';

test('urgent tasks run before waiting ones, and a failure releases the port', async () => {
  const locks = new PortLocks();
  const order: string[] = [];
  const run = (name: string, priority?: LockPriority) =>
    locks.withLock(1, async () => void order.push(name), priority);
  let release = () => {};
  const first = locks.withLock(
    1,
    () =>
      new Promise<void>((resolve) => {
        release = resolve;
      }),
  );
  const thrown = locks.withLock(1, () => {
    throw new Error('at once');
  });
  const others = [run('a'), run('high 1', 'high'), run('b'), run('high 2', 'high')];
  await locks.withLock(2, async () => void order.push('other port'));
  release();
  await first;
  await expect(thrown).rejects.toThrow('at once');
  await Promise.all(others);
  expect(order).toEqual(['other port', 'high 1', 'high 2', 'a', 'b']);
});

test('tasks with normal priority also run while urgent ones arrive without a pause', async () => {
  const locks = new PortLocks();
  let urgent = 0;
  const runUrgent = async () => {
    urgent += 1;
    if (urgent < 100) void locks.withLock(1, runUrgent, 'high');
  };
  void locks.withLock(1, runUrgent, 'high');
  await locks.withLock(1, async () => {});
  expect(urgent).toBeLessThan(10);
});

test('urgent tasks run first, however many of them ran before anything had to wait', async () => {
  const locks = new PortLocks();
  const order: string[] = [];
  const run = (name: string, priority?: LockPriority) =>
    locks.withLock(1, async () => void order.push(name), priority);
  for (let count = 0; count < 5; count += 1) void locks.withLock(1, async () => {}, 'high');
  const waiting = await locks.withLock(1, async () => [run('normal'), run('high', 'high')], 'high');
  await Promise.all(waiting);
  expect(order).toEqual(['high', 'normal']);
});

test('reports a task that takes long, and its end', async () => {
  vi.useFakeTimers({ now: 0 });
  const locks = new PortLocks();
  const reported: unknown[] = [];
  locks.long.on((port, task) => reported.push([port, task?.what ?? null]));
  const sleep = (ms: number) => () => new Promise<void>((resolve) => setTimeout(resolve, ms));
  const done = [
    locks.withLock(1, sleep(100), 'normal', 'moving a wall'),
    locks.withLock(1, sleep(60_000), 'normal', 'saving'),
  ];
  await vi.advanceTimersByTimeAsync(10_000);
  expect(locks.longTaskAt(1)).toEqual({ what: 'saving', since: new Date(100).toISOString() });
  await vi.runAllTimersAsync();
  await Promise.all(done);
  expect(reported).toEqual([
    [1, 'saving'],
    [1, null],
  ]);
  vi.useRealTimers();
});
