import { vi } from 'vitest';
import type { Stop } from '../../../../shared/lifecycle';

/** Time runs fifty times faster, so that a test need not sit through the waits of client and service. */
export function quickTime(): Stop {
  const { setInterval, clearInterval } = globalThis;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const clock = setInterval(() => vi.advanceTimersByTime(50), 1);
  return () => {
    clearInterval(clock);
    vi.useRealTimers();
  };
}
