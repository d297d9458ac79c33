import { expect, test } from 'vitest';
import { revisionIsNewer } from './revisions';

test.for([
  ['s1.4.aa', 's1.5.bb', true],
  ['s1.5.aa', 's1.4.bb', false],
  ['s1.5.aa', 's1.5.bb', false],
  ['s1.5.aa', 's2.1.bb', true],
  ['s1.5.aa', 'later', true],
  ['s1.5.aa', null, false],
  [null, 's1.5.aa', true],
] as const)('after %s, %s is newer: %s', ([known, revision, isNewer]) => {
  expect(revisionIsNewer(known, revision)).toBe(isNewer);
});
