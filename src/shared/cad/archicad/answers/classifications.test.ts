import { expect, test } from 'vitest';
import { NULL_GUID } from '../guids';
import {
  classificationItemsIn,
  classificationSystemsIn,
  elementClassificationsIn,
  onlyClassificationIn,
} from './classifications';

const guidOfNumber = (number: number) => `A1B2C3D4-0000-4000-A000-00000000000${number}`;
const [SYSTEM, WALLS, OUTER] = [1, 2, 3].map((number) => ({ guid: guidOfNumber(number) }));

test('the title of a system contains its version, or its GUID if it has no name', () => {
  const classificationSystems = [
    { classificationSystemId: SYSTEM, name: 'Components', version: '2.0' },
    { classificationSystemId: WALLS, name: 'Rooms', version: '' },
    { classificationSystemId: OUTER },
    { name: 'Without a GUID' },
  ];
  expect(classificationSystemsIn({ classificationSystems })).toEqual([
    { guid: SYSTEM?.guid, name: 'Components', title: 'Components 2.0' },
    { guid: WALLS?.guid, name: 'Rooms', title: 'Rooms' },
    { guid: OUTER?.guid, name: OUTER?.guid, title: OUTER?.guid },
  ]);
});

test('parents come before their children, whether or not items are wrapped in a record', () => {
  const outer = { classificationItemId: OUTER, id: '1.1', name: 'Outer wall', description: 'Against air' };
  const classificationItems = [
    {
      classificationItem: {
        classificationItemId: WALLS,
        id: '1',
        name: 'Wall',
        children: [{ classificationItem: outer }],
      },
    },
    { classificationItem: { id: '2', children: [outer] } },
  ];
  const expected = [
    { guid: WALLS?.guid, code: '1', name: 'Wall', description: '', parent: null, depth: 0 },
    {
      guid: OUTER?.guid,
      code: '1.1',
      name: 'Outer wall',
      description: 'Against air',
      parent: WALLS?.guid,
      depth: 1,
    },
  ];
  expect(classificationItemsIn({ classificationItems })).toEqual(expected);
  const plain = [{ classificationItemId: WALLS, id: '1', name: 'Wall', children: [outer] }];
  expect(classificationItemsIn({ classificationItems: plain })).toEqual(expected);
});

test.each([
  [
    { classificationId: { classificationSystemId: SYSTEM, classificationItemId: WALLS } },
    { system: SYSTEM?.guid, item: WALLS?.guid },
  ],
  [{ classificationItemId: WALLS }, { system: null, item: WALLS?.guid }],
  [
    { classificationId: { classificationSystemId: SYSTEM, classificationItemId: { guid: NULL_GUID } } },
    { system: SYSTEM?.guid, item: null },
  ],
  [{ error: { code: 1, message: 'No such system' } }, null],
])('reads the classification in %j', (entry, expected) => {
  expect(elementClassificationsIn({ classificationIds: [entry] })).toEqual([expected]);
  expect(onlyClassificationIn({ classificationIds: [entry] })).toEqual(expected);
});

test('an element without an entry is unclassified', () => {
  expect(onlyClassificationIn({ classificationIds: [] })).toEqual({ system: null, item: null });
});
