import { expect, test } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { Criterion } from './criteria';
import { findElements, searchedElements } from './findElements';

type Fields = Readonly<Record<string, unknown>>;

const WALLS: Criterion = { field: 'type', op: 'is', value: 'Wall' };
const FIRE: Criterion = { field: 'property', key: 'FIRE', op: 'is', value: '' };
const ITEM: Criterion = { field: 'classification', key: 'SYSTEM', op: 'is', value: 'WALL-ITEM' };
const NO_ITEM = '00000000-0000-0000-0000-000000000000';

/** Archicad can't read w3, and w4 can't have the property. */
const fireRatings: Readonly<Record<string, Fields>> = {
  w1: { propertyValues: [{ isAvailable: true, propertyValue: { value: '' } }] },
  w2: { propertyValues: [{ isAvailable: true, propertyValue: { value: 'F60' } }] },
  w3: { error: { message: 'gone' } },
  w4: { propertyValues: [{ isAvailable: false, propertyValue: { value: '' } }] },
};
const items: Readonly<Record<string, string>> = { w1: 'WALL-ITEM', w2: NO_ITEM };

/** Runs a search. `requests` lists the requests as "command: elements". */
async function search(criteria: readonly Criterion[], isAnswering = true) {
  const requests: string[] = [];
  globalThis.dolva = fakeDolva({
    archicad: {
      async call({ command, parameters }) {
        const elements = parameters?.elements as readonly { readonly elementId: { readonly guid: string } }[];
        const ids = elements.map(({ elementId }) => elementId.guid);
        requests.push(`${command}: ${ids.join(' ')}`);
        if (!isAnswering) return { ok: false, code: 'offline', message: 'Archicad is not running.' };
        const elementClassifications = ids.map((id) =>
          id in items
            ? { classificationIds: [{ classificationItemId: { guid: items[id] } }] }
            : { error: { message: 'gone' } },
        );
        const propertyValuesForElements = ids.map((id) => fireRatings[id]);
        return { ok: true, result: { elementClassifications, propertyValuesForElements } };
      },
    },
  }).api;
  const elements = ['w1', 'w2', 'w3', 'w4'].map((id) => planElement('Wall', id));
  const all = [...elements, planElement('Line', 'line')];
  const found = await findElements('/house.pln', all, criteria, new AbortController().signal);
  return { found: found?.join(' ') ?? null, requests };
}

test.each<[found: string, ...criteria: Criterion[]]>([
  ['w1', FIRE],
  ['w2', { ...FIRE, op: 'isNot' }],
  ['w1 w2', { ...FIRE, op: 'contains' }],
  ['w1', ITEM],
  ['w2', { ...ITEM, op: 'isNot' }],
  ['w2', { ...ITEM, value: '' }],
  ['w1 w2 w3 w4 line'],
])('the search finds "%s" with %o', async (found, ...criteria) => {
  expect((await search(criteria)).found).toBe(found);
});

test('Archicad is only asked about elements that can still match', async () => {
  const { found, requests } = await search([{ ...ITEM, op: 'isNot' }, WALLS, FIRE]);
  expect(found).toBe('');
  expect(requests).toEqual(['GetClassificationsOfElements: w1 w2 w3 w4', 'GetPropertyValuesOfElements: w2']);
});

test('if Archicad does not respond, the result is unknown instead of empty', async () => {
  expect((await search([WALLS, FIRE], false)).found).toBeNull();
});

test('elements on layers that are hidden in Archicad or in this tab are not searched', () => {
  const elements = [0, 1, 2, 3].map((layer) =>
    planElement('Wall', `layer ${layer}`, { layer, story: layer % 2 }),
  );
  const layers = [0, 1, 2, 3].map((index) => ({
    guid: `layer ${index}`,
    index,
    name: `${index}`,
    hidden: index === 3,
    locked: false,
  }));
  const plan = planOf(elements, { layers });
  const searched = (story: number | null) => searchedElements(plan, story, [2]).map(({ guid }) => guid);
  expect(searched(null)).toEqual(['layer 0', 'layer 1']);
  expect(searched(1)).toEqual(['layer 1']);
});
