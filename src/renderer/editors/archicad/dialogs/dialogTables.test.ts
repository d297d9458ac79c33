import { expect, test } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import {
  attributeColourFromHex,
  attributeColourHex,
  attributeDialogTabs,
  readAttributes,
} from './elementAttributes';
import { uniqueName, unitLabel } from './projectChoices';

test("colours have six hexadecimal digits, even if Archicad's values are out of range", () => {
  expect(attributeColourHex({ red: 1.2, green: 0.5, blue: -0.1 })).toBe('#ff8000');
  expect(attributeColourHex(attributeColourFromHex('#0a80ff'))).toBe('#0a80ff');
});

test('new items get an unused name, and unknown units are shown by their own name', () => {
  expect(uniqueName('Option', ['Option', 'Option 2'])).toBe('Option 3');
  expect(uniqueName('Option', ['Option 2'])).toBe('Option');
  expect([unitLabel('Meter'), unitLabel('Cubit'), unitLabel(undefined)]).toEqual(['m', 'Cubit', '—']);
});

test('attributes that Archicad could not read are omitted from the list', async () => {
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
  answers = { GetAttributesByType: { attributes: [] } };
  expect(await readAttributes('/house.pln', surfaces)).toEqual(new Map());
  answers = { GetAttributesByType: { attributes: ['a', 'b', 'c'].map(attribute) } };
  expect(await readAttributes('/house.pln', surfaces)).toBeNull();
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
    ['a', 'Oak'],
    ['c', 'Glass'],
  ]);
});
