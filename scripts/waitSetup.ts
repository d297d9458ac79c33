import { afterAll, expect, vi } from 'vitest';
import { SLOWDOWN } from './slowdown';

type WaitOptions = number | { readonly timeout?: number; readonly interval?: number };

/** The default timeout of vitest, one second, is too short on a busy machine. */
const DEFAULT_MS = 10_000;

const slowed = (given: WaitOptions = {}) => {
  const options = typeof given === 'number' ? { timeout: given } : given;
  return { ...options, timeout: (options.timeout ?? DEFAULT_MS) * SLOWDOWN };
};

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, slowed(options));
vi.waitUntil = (callback, options) => waitUntil(callback, slowed(options));

const { poll } = expect;
expect.poll = (callback, options) => poll(callback, slowed(options));

// The next test file may run in the same process, where these functions would be replaced a second time.
afterAll(() => {
  Object.assign(vi, { waitFor, waitUntil });
  expect.poll = poll;
});
