import { expect, test } from 'vitest';
import type { ViewDatabase } from '../../plan';
import { viewDatabasesIn } from './viewDatabases';

const DATABASE = 'A1B2C3D4-0000-4000-A000-000000000001';
const ITEM = 'A1B2C3D4-0000-4000-A000-000000000002';
const section = { databaseId: { guid: DATABASE }, type: 'Section', name: 'Section A' };
const view: ViewDatabase = { databaseId: DATABASE, kind: 'Section', name: 'Section A', referenceId: null };

test.each<[string, unknown, readonly ViewDatabase[]]>([
  [
    'a view with its ID and its item in the Navigator',
    [{ ...section, title: 'A', referenceId: 'S-01', navigatorItemId: { guid: ITEM } }],
    [{ ...view, referenceId: 'S-01', navigatorItemId: ITEM }],
  ],
  [
    'a Navigator item given as a GUID in lower case',
    [{ ...section, referenceId: '', navigatorItemId: ITEM.toLowerCase() }],
    [{ ...view, navigatorItemId: ITEM }],
  ],
  [
    'a view without type and name',
    [{ databaseId: { guid: DATABASE }, name: '' }],
    [{ ...view, kind: 'View', name: 'View' }],
  ],
  ['entries without a database', [{ name: 'Section B' }, null, section], [view]],
  ['a response without a list', undefined, []],
])('%s', (_, databases, expected) => {
  expect(viewDatabasesIn({ databases })).toEqual(expected);
});
