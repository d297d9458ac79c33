import { expect, test } from 'vitest';
import { NULL_GUID } from '../guids';
import {
  designOptionCombinationsIn,
  designOptionIn,
  designOptionSetsIn,
  designOptionsIn,
} from './designOptions';

const DECK = 'A1B2C3D4-0000-4000-A000-000000000001';
const FLAT = 'A1B2C3D4-0000-4000-A000-000000000002';
const SET = 'A1B2C3D4-0000-4000-A000-000000000003';
const option = (guid: string) => ({ designOptionId: { guid } });

test.each([
  [
    designOptionSetsIn,
    {
      designOptionSets: [
        {
          designOptionSetId: { guid: SET },
          name: 'Terrace',
          designOptions: [option(DECK), {}, option(FLAT)],
        },
        { name: 'Without a GUID' },
      ],
    },
    [{ kind: 'set', guid: SET, name: 'Terrace', options: [DECK, FLAT] }],
  ],
  [
    designOptionsIn,
    {
      designOptions: [{ ...option(DECK), name: 'Deck', id: '1', ownerSetName: 'Terrace' }, option(FLAT), {}],
    },
    [
      { kind: 'option', guid: DECK, name: 'Deck', code: '1', set: 'Terrace' },
      { kind: 'option', guid: FLAT, name: '', code: '', set: '' },
    ],
  ],
  [
    designOptionCombinationsIn,
    {
      designOptionCombinations: [
        { designOptionCombinationId: { guid: SET }, name: 'As built', activeDesignOptions: [option(FLAT)] },
      ],
    },
    [{ kind: 'combination', guid: SET, name: 'As built', active: [FLAT] }],
  ],
  [designOptionsIn, {}, []],
])('%o reads %j', (read, response, expected) => {
  expect(read(response)).toEqual(expected);
});

test('an element of the main model has no option', () => {
  expect([{ status: 'MainModel' }, option(NULL_GUID)].map(designOptionIn)).toEqual([null, null]);
});
