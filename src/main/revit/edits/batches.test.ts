import { expect, test } from 'vitest';
import { isReadOnlyRevitBatch, revitCreatedIds, revitOpIds, revitWarningTexts } from './batches';

test('a batch names the elements it changes, and then those that new ones build on', () => {
  const data = { host_id: 5, connectors: [{ element_id: 7 }, 9], curve: [3, { level: { id: 8 } }], width: 2 };
  const create = { op: 'revit.create', data };
  const update = { op: 'revit.update', element_ids: [1, 'x', 5], data: { host_id: 6 } };
  expect(revitOpIds([create, update])).toEqual([1, 5, 7, 3]);
});

test('created elements include those that Revit added on its own', () => {
  const results = [{ created: [4, 5] }, null, { result: { secondary: [{ id: 6 }, { id: 'x' }, { id: 4 }] } }];
  expect(revitCreatedIds({ results })).toEqual([4, 5, 6]);
  expect(revitCreatedIds({})).toEqual([]);
});

test.each<[string, readonly unknown[], boolean]>([
  ['only queries', [{ op: 'revit.lookup' }, { op: 'revit.query' }], true],
  ['a query and an edit', [{ op: 'revit.lookup' }, { op: 'revit.update' }], false],
  ['nothing', [], false],
])('%s', (_case, operations, isReadOnly) => {
  expect(isReadOnlyRevitBatch({ operations })).toBe(isReadOnly);
});

test('warnings are converted to texts', () => {
  expect(revitWarningTexts(['one', { code: 'x', text: 'two' }, { code: 'y' }])).toEqual([
    'one',
    'two',
    '{"code":"y"}',
  ]);
  expect(revitWarningTexts([])).toBeUndefined();
});
