import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createCallQueues } from './callQueues';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('calls for a program run in order, and a timed-out call doesn’t affect the others', async () => {
  const { withAppLease } = createCallQueues();
  const log: string[] = [];
  const call = (name: string, ms: number, key = 'plans') => {
    const work = async () => {
      log.push(`${name} begins`);
      await new Promise((resolve) => setTimeout(resolve, ms));
      if (name === 'first') throw new Error('window is gone');
      log.push(`${name} ends`);
    };
    return withAppLease(key, 'Plans', work).catch(({ message }) => void log.push(`${name}: ${message}`));
  };
  void call('first', 16_000);
  void call('late', 0);
  void call('other', 0, 'notes');
  await vi.advanceTimersByTimeAsync(14_000);
  void call('patient', 3000);
  await vi.advanceTimersByTimeAsync(2000);
  void call('last', 0);
  await vi.advanceTimersByTimeAsync(3001);
  expect(log).toEqual([
    'first begins',
    'other begins',
    'other ends',
    'late: busy: another call is driving Plans; retry in a moment',
    'first: window is gone',
    'patient begins',
    'patient ends',
    'last begins',
    'last ends',
  ]);
  expect(vi.getTimerCount()).toBe(0);
});
