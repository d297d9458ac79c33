import { vi } from 'vitest';
import type { Stop } from '../../../../shared/lifecycle';

/** Makes time run fifty times faster, so that a test need not wait for the delays of client and service. */
export function quickTime(): Stop {
  const { setInterval, clearInterval } = globalThis;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const clock = setInterval(() => vi.advanceTimersByTime(50), 1);
  return () => {
    clearInterval(clock);
    vi.useRealTimers();
  };
}
