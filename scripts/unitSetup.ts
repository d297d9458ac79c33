import { afterEach, expect } from 'vitest';
import { namesOfOpenOwners } from '../src/shared/lifecycle';

// Runs after the hooks of the test's own file, which are the ones to close things.
afterEach(() => {
  expect(namesOfOpenOwners(), 'something opened in this test was never closed').toEqual([]);
});
