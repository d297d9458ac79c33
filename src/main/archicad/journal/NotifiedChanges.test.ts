import { expect, test } from 'vitest';
import { NotifiedChanges } from './NotifiedChanges';

const guid = (letter: string) => `00000000-0000-0000-0000-00000000000${letter}`;
const A = guid('A');
const B = guid('B');
const named = { elementId: { guid: guid('a') } };
const inPlaceOf = (old: string) => ({ guid: A, oldElementId: { guid: old } });

test.each<[string, object[], object | null]>([
  ['new, then changed', [{ newElements: [named] }, { changedElements: [named] }], { added: [A] }],
  ['new, then deleted', [{ newElements: [named] }, { deletedElements: [named] }], { deleted: [A] }],
  ['deleted, then back', [{ deletedElements: [named] }, { newElements: [named] }], { added: [A] }],
  [
    'in place of another',
    [{ changedElements: [{ guid: B }] }, { newElements: [inPlaceOf(B)] }],
    { added: [A], deleted: [B], replaced: [[B, A]] },
  ],
  ['in its own place', [{ changedElements: [inPlaceOf(A)] }], { modified: [A] }],
  ['no element at all', [{ newElements: [{ guid: 'A' }, null], changedElements: 'A' }], null],
])('merges notifications about an element that is %s', (_name, notifications, expected) => {
  const notified = new NotifiedChanges();
  for (const notification of notifications) notified.collect({ ...notification });
  const nothing = { added: [], modified: [], deleted: [], replaced: [] };
  expect(notified.take()).toEqual(expected && { ...nothing, ...expected });
  expect(notified.take()).toBeNull();
});
