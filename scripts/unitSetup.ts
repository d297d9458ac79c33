import { afterEach, expect, vi } from 'vitest';
import { namesOfOpenOwners } from '../src/shared/lifecycle';

// Runs after the hooks of the test's own file, which are the ones to close things.
afterEach(() => {
  expect(namesOfOpenOwners(), 'something opened in this test was never closed').toEqual([]);
});

// By itself `toMatchObject` takes a regular expression for an empty record, which everything matches.
expect.addEqualityTesters([
  (one, other) => {
    const [text, pattern] = other instanceof RegExp ? [one, other] : [other, one];
    if (!(pattern instanceof RegExp) || text instanceof RegExp) return undefined;
    return typeof text === 'string' && pattern.test(text);
  },
]);

// Its own second is soon over on a busy machine.
const { waitFor } = vi;
vi.waitFor = (callback, options = {}) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: 10_000, ...options });
