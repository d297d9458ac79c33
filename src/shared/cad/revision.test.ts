import { expect, test } from 'vitest';
import { covers, isNewerRevision, parseRevision, patchedRevision } from './revision';

test.for([
  ['s1.4.aa', 's1.5.bb', true],
  ['s1.5.aa', 's1.4.bb', false],
  ['s1.5.aa', 's1.5.bb', false],
  ['s1.5.aa', 's2.1.bb', true],
  ['s1.5.aa', 'later', true],
  ['s1.5.aa', null, false],
  [null, 's1.5.aa', true],
] as const)('after %s, %s is newer: %s', ([known, revision, isNewer]) => {
  expect(isNewerRevision(known, revision)).toBe(isNewer);
});

test('reads the counter of a revision even if its session contains dots', () => {
  expect(parseRevision('2027.1-ab.12.f00')).toEqual({ session: '2027.1-ab', counter: 12 });
  expect(['offline.3.f00', 'f3403b-1', 'a.b.c', '', null].map(parseRevision)).toEqual(Array(5).fill(null));
  expect(covers('offline.3.f00', 'offline.3.f00')).toBe(false);
});

test.for([
  ['s1.4', { from: 's1.4', to: 's1.6' }, 's1.6'],
  ['s1.5', { from: 's1.4', to: 's1.6' }, 's1.6'],
  ['s1.7', { from: 's1.4', to: 's1.6' }, 's1.7'],
  ['s1.3', { from: 's1.4', to: 's1.6' }, 's1.3'],
  ['s1.4', { from: 's1.4', to: 's2.1' }, 's1.4'],
  ['s2.0', { from: 's1.4', to: 's2.1' }, 's2.0'],
  [null, { from: null, to: 's1.6' }, null],
] as const)('a plan at %s has the right revision after the patch %o', ([revision, reach, patched]) => {
  expect(patchedRevision(revision, reach)).toBe(patched);
});
