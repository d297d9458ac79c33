import { afterEach, expect } from 'vitest';
import { namesOfOpenOwners } from '../src/shared/lifecycle';

// Runs after the hooks of the test file, which must close everything that a test has opened.
afterEach(() => {
  expect(namesOfOpenOwners(), 'something opened in this test was never closed').toEqual([]);
});

// By default, `toMatchObject` treats a regular expression as an empty object, which matches everything.
expect.addEqualityTesters([
  (one, other) => {
    const [text, pattern] = other instanceof RegExp ? [one, other] : [other, one];
    if (!(pattern instanceof RegExp) || text instanceof RegExp) return undefined;
    return typeof text === 'string' && pattern.test(text);
  },
]);
