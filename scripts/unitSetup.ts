import { afterAll, afterEach, expect, vi } from 'vitest';
import { namesOfOpenOwners } from '../src/shared/lifecycle';

// Runs after the hooks of the test file, which must close everything that a test has opened.
afterEach(() => {
  expect(namesOfOpenOwners(), 'something opened in this test was never closed').toEqual([]);
});

// The next test file may run in the same process. Without this, it would start with the stores and globals
// that this one leaves behind.
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.resetModules();
});

// Stays for the next file in the same process, where a second tester would only take time.
const MARK = 'dolvaComparesPatterns';
if (!Reflect.has(globalThis, MARK)) {
  Reflect.set(globalThis, MARK, true);
  // By default, `toMatchObject` treats a regular expression as an empty object, which matches everything.
  expect.addEqualityTesters([
    (one, other) => {
      const [text, pattern] = other instanceof RegExp ? [one, other] : [other, one];
      if (!(pattern instanceof RegExp) || text instanceof RegExp) return undefined;
      return typeof text === 'string' && pattern.test(text);
    },
  ]);
}
