import { expect, test } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { planElement } from '../../../plans/testing/planOf';
import {
  attributeColourFromHex,
  attributeColourHex,
  attributeDialogTabs,
  readAttributes,
} from './elementAttributes';
import { type Criterion, criterionComplete, criterionMatchesLocally } from './findSelect';
import { uniqueName, unitLabel } from './projectChoices';

test.each<[Criterion, found: string]>([
  [{ field: 'type', op: 'is', value: 'Wall' }, 'w1 w2'],
  [{ field: 'type', op: 'isNot', value: 'Wall' }, 'line'],
  [{ field: 'story', op: 'is', value: '0' }, 'w1 w2 line'],
  [{ field: 'id', op: 'is', value: ' iw-01 ' }, 'w1'],
  [{ field: 'id', op: 'isNot', value: 'IW-01' }, 'w2'],
  [{ field: 'id', op: 'contains', value: '' }, 'w1 w2'],
  [{ field: 'property', key: 'guid', op: 'is', value: 'none' }, 'w1 w2 line'],
])('%o finds %s', (criterion, found) => {
  const elements = [
    { ...planElement('Wall', 'w1'), id: 'IW-01' },
    { ...planElement('Wall', 'w2'), id: 'IW-02' },
    { ...planElement('Line', 'line'), id: '' },
  ];
  const matching = elements.filter((element) => criterionMatchesLocally(element, criterion));
  expect(matching.map(({ guid }) => guid).join(' ')).toBe(found);
});

test('criteria that say nothing yet stay out of a search', () => {
  const isComplete = (criterion: Partial<Criterion>) =>
    criterionComplete({ field: 'type', op: 'is', value: '', ...criterion });
  expect(isComplete({})).toBe(false);
  expect(isComplete({ field: 'id' })).toBe(true);
  expect(isComplete({ field: 'property', value: 'Oak' })).toBe(false);
  expect(isComplete({ field: 'classification', key: 'system' })).toBe(true);
});

test('colours come through as six digits, whatever Archicad tells', () => {
  expect(attributeColourHex({ red: 1.2, green: 0.5, blue: -0.1 })).toBe('#ff8000');
  expect(attributeColourHex(attributeColourFromHex('#0a80ff'))).toBe('#0a80ff');
});

test('new things get a free name, and unknown units their own', () => {
  expect(uniqueName('Option', ['Option', 'Option 2'])).toBe('Option 3');
  expect(uniqueName('Option', ['Option 2'])).toBe('Option');
  expect([unitLabel('Meter'), unitLabel('Cubit'), unitLabel(undefined)]).toEqual(['m', 'Cubit', '—']);
});

test('attributes are listed without those that Archicad could not read', async () => {
  const surfaces = attributeDialogTabs.find(({ type }) => type === 'Surface');
  if (!surfaces) throw new Error('No tab for surfaces');
  const attribute = (guid: string) => ({ attributeId: { guid } });
  let answers: Readonly<Record<string, unknown>> = {};
  const { api } = fakeDolva({
    archicad: {
      call: async ({ command }) =>
        command in answers
          ? { ok: true, result: answers[command] }
          : { ok: false, code: 'offline', message: 'Archicad is not running.' },
    },
  });
  globalThis.dolva = api;

  expect(await readAttributes('/house.pln', surfaces)).toBeNull();
  answers = { GetAttributesByType: { attributes: ['a', 'b', 'c'].map(attribute) } };
  expect(await readAttributes('/house.pln', surfaces)).toEqual(new Map());
  answers = {
    ...answers,
    GetSurfaces: {
      surfaces: [
        { surface: { ...attribute('a'), name: 'Oak' } },
        { error: { message: 'gone' } },
        { ...attribute('c'), name: 'Glass' },
      ],
    },
  };
  const found = await readAttributes('/house.pln', surfaces);
  expect([...(found ?? [])].map(([guid, { name }]) => [guid, name])).toEqual([
    ['A', 'Oak'],
    ['C', 'Glass'],
  ]);
});
