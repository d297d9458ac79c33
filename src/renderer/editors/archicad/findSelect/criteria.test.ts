import { expect, test } from 'vitest';
import { planElement } from '../../../plans/testing/planOf';
import { type Criterion, criterionComplete, criterionMatchesLocally } from './criteria';

test.each<[Criterion, found: string]>([
  [{ field: 'type', op: 'is', value: 'Wall' }, 'w1 w2'],
  [{ field: 'type', op: 'isNot', value: 'Wall' }, 'line'],
  [{ field: 'story', op: 'is', value: '0' }, 'w1 w2 line'],
  [{ field: 'id', op: 'is', value: ' iw-01 ' }, 'w1'],
  [{ field: 'id', op: 'isNot', value: 'IW-01' }, 'w2'],
  [{ field: 'id', op: 'contains', value: '' }, 'w1 w2'],
  [{ field: 'property', key: 'guid', op: 'is', value: 'none' }, 'w1 w2 line'],
])('the criterion %o finds %s', (criterion, found) => {
  const elements = [
    { ...planElement('Wall', 'w1'), id: 'IW-01' },
    { ...planElement('Wall', 'w2'), id: 'IW-02' },
    { ...planElement('Line', 'line'), id: '' },
  ];
  const matching = elements.filter((element) => criterionMatchesLocally(element, criterion));
  expect(matching.map(({ guid }) => guid).join(' ')).toBe(found);
});

test('criteria without a required value are incomplete', () => {
  const isComplete = (criterion: Partial<Criterion>) =>
    criterionComplete({ field: 'type', op: 'is', value: '', ...criterion });
  expect(isComplete({})).toBe(false);
  expect(isComplete({ field: 'id' })).toBe(true);
  expect(isComplete({ field: 'property', value: 'Oak' })).toBe(false);
  expect(isComplete({ field: 'classification', key: 'system' })).toBe(true);
});
