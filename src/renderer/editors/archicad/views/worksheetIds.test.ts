import { expect, test } from 'vitest';
import { duplicateWorksheetName, isWorksheetIdTaken, nextWorksheetId } from './worksheetIds';

const worksheets = (...ids: readonly string[]) =>
  ids.map((id) => ({ databaseId: id, kind: 'Worksheet', name: `Plan${id}`, referenceId: id }));

test.each<[ids: readonly string[], next: string, extra?: readonly string[]]>([
  [[], 'W-01'],
  [['W-01', 'W-07', ' '], 'W-08'],
  [['A-009'], 'A-010'],
  [['W-9', 'W-10'], 'W-11'],
  [['W-01'], 'W-03', ['W-02']],
  [['Site'], 'W-01'],
])('the ID that follows %j is %s', (ids, next, extra) => {
  expect(nextWorksheetId(worksheets(...ids), extra)).toBe(next);
});

test('used IDs and names are not offered again', () => {
  expect(isWorksheetIdTaken(worksheets('W-01'), ' w-01 ')).toBe(true);
  expect(isWorksheetIdTaken(worksheets(' '), '')).toBe(false);
  expect(duplicateWorksheetName('Plan', worksheets(''))).toBe('Plan Copy');
  expect(duplicateWorksheetName('Plan', worksheets(' Copy', ' Copy 2'))).toBe('Plan Copy 3');
});
