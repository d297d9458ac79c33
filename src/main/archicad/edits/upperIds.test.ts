import { expect, test } from 'vitest';
import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { withUpperIds } from './upperIds';

const [A, B] = ['C0FFEE00-0000-4000-8000-00000000CAFE', 'C0FFEE00-0000-4000-8000-00000000BEEF'];
const [a, b] = [A.toLowerCase(), B.toLowerCase()];

test.each<[ArchicadOp, ArchicadOp]>([
  [
    { op: 'ac.geom', command: 'intersect', ids: [a, b], pairs: [[a, b]] },
    { op: 'ac.geom', command: 'intersect', ids: [A, B], pairs: [[A, B]] },
  ],
  [
    { op: 'ac.geom', command: 'adjust', ids: [a], target: { id: b } },
    { op: 'ac.geom', command: 'adjust', ids: [A], target: { id: B } },
  ],
  [
    { op: 'ac.untrim', pairs: [{ id: a, trimmer: b }] },
    { op: 'ac.untrim', pairs: [{ id: A, trimmer: B }] },
  ],
  [
    { op: 'ac.solidLink', links: [{ target: a, operator: b }] },
    { op: 'ac.solidLink', links: [{ target: A, operator: B }] },
  ],
  [
    { op: 'ac.group', ids: [a], before: b },
    { op: 'ac.group', ids: [A], before: B },
  ],
  [
    { op: 'ac.dimension.replace', id: a, item: { points: [{ at: [0, 0], element: b }] } },
    { op: 'ac.dimension.replace', id: A, item: { points: [{ at: [0, 0], element: B }] } },
  ],
  [
    { op: 'ac.modify', elementType: 'Text', ids: [a], fields: { text: a, lineTypeId: { guid: b } } },
    { op: 'ac.modify', elementType: 'Text', ids: [A], fields: { text: a, lineTypeId: { guid: B } } },
  ],
  // People number their elements and classes as they like, and may write a GUID into a property.
  [
    { op: 'ac.header', ids: [a], set: { id: b } },
    { op: 'ac.header', ids: [A], set: { id: b } },
  ],
  [
    { op: 'ac.class.create', system: a, id: b, name: b },
    { op: 'ac.class.create', system: A, id: b, name: b },
  ],
  [
    { op: 'ac.property', ids: [a], propertyId: b, value: a },
    { op: 'ac.property', ids: [A], propertyId: B, value: a },
  ],
])('an edit names what it is about in one spelling, and keeps what was written: %j', (given, read) => {
  const request = { key: a, label: b, expected: { revision: null } };
  expect(withUpperIds({ ...request, databaseId: a, operations: [given] })).toEqual({
    ...request,
    databaseId: A,
    operations: [read],
  });
});
