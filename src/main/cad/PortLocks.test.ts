import { expect, test } from 'vitest';
import { type LockPriority, PortLocks } from './PortLocks';

test('urgent tasks overtake those that wait, and a failure frees the port', async () => {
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
