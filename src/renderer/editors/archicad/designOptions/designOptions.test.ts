import { expect, test } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import {
  addCombination,
  addOption,
  addSet,
  type DesignOptionsData,
  moveElements,
  readDesignOptions,
  renameItem,
  setOf,
  showOption,
} from './designOptions';

const id = (designOptionId: string) => ({ designOptionId: { guid: designOptionId } });

/** One of the options is only listed by its set, and another one only names the set that owns it. */
const ANSWERS: Readonly<Record<string, unknown>> = {
  GetDesignOptionSets: {
    designOptionSets: [
      { designOptionSetId: { guid: 'TERRACE' }, name: 'Option Set', designOptions: [id('DECK')] },
      { designOptionSetId: { guid: 'ROOF' }, name: 'Option Set 2', designOptions: [id('FLAT'), {}] },
      { designOptionSetId: { guid: 'EMPTY' }, name: 'Garage' },
    ],
  },
  GetDesignOptions: {
    designOptions: [
      { ...id('DECK'), name: 'Option', id: '1', ownerSetName: 'Option Set' },
      { ...id('FLAT'), name: 'Flat', id: 'F' },
      { ...id('GARDEN'), name: 'Garden', id: '2', ownerSetName: 'Option Set' },
    ],
  },
  GetDesignOptionCombinations: {
    designOptionCombinations: [
      {
        designOptionCombinationId: { guid: 'BUILT' },
        name: 'As built',
        activeDesignOptions: [id('DECK'), id('FLAT')],
      },
    ],
  },
};

function read(answers = ANSWERS): Promise<DesignOptionsData | null> {
  globalThis.dolva = fakeDolva({
    archicad: {
      call: async ({ command }) =>
        command in answers
          ? { ok: true, result: answers[command] }
          : { ok: false, code: 'offline', message: 'Archicad is not running.' },
    },
  }).api;
  return readDesignOptions('/house.pln');
}

async function house() {
  const data = await read();
  const [terrace] = data?.sets ?? [];
  const [deck, , garden] = data?.options ?? [];
  const [built] = data?.combinations ?? [];
  if (!data || !terrace || !deck || !garden || !built) throw new Error('Not all was read');
  return { data, terrace, deck, garden, built };
}

test('new sets, options and combinations get an unused name, and options also a number', async () => {
  const { data, terrace, garden } = await house();
  expect(setOf(data, garden)).toBe(terrace);
  expect(addSet(data).ops).toEqual([{ op: 'ac.option.setCreate', name: 'Option Set 3' }]);
  expect(addOption(data, terrace)).toEqual({
    ops: [{ op: 'ac.option.create', set: 'Option Set', name: 'Option 2', code: '3' }],
    label: 'Add an option to Option Set',
  });
  expect(addCombination(data).ops).toMatchObject([{ name: 'Combination', active: ['DECK', 'FLAT'] }]);
});

test('a combination shows at most one option of each set', async () => {
  const { built, deck, garden } = await house();
  const active = (option: string) => showOption(built, [deck, garden], option).ops[0];
  expect(active('GARDEN')).toMatchObject({ active: ['FLAT', 'GARDEN'], before: ['DECK', 'FLAT'] });
  expect(active('')).toMatchObject({ active: ['FLAT'] });
});

test('edits that rename or move contain what is needed to undo them', async () => {
  const { garden } = await house();
  expect(renameItem(garden, { name: 'Garden', code: 'G' })).toEqual({
    ops: [
      {
        op: 'ac.option.rename',
        optionId: 'GARDEN',
        name: 'Garden',
        code: 'G',
        before: { name: 'Garden', code: '2' },
      },
    ],
    label: 'Rename the design option Garden',
  });
  expect(moveElements(['w1', 'w2', 'w3'], garden).label).toBe('Move 3 elements into Garden');
  expect(moveElements(['w1'], null)).toEqual({
    ops: [{ op: 'ac.option.move', pairs: [{ id: 'w1', option: null }] }],
    label: 'Move an element to the main model',
  });
});

test('an incomplete response is rejected, so that no combination seems to be missing', async () => {
  const { GetDesignOptionCombinations: missing, ...others } = ANSWERS;
  expect(await read(others)).toBeNull();
});
