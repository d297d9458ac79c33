import { expect, test } from 'vitest';
import type { RevitTypeRecord } from '../../editorTypes';
import { typeFamilies } from './typeChoices';

const type = (family: string | null, name: string, category: string | null): RevitTypeRecord => ({
  id: 1,
  family,
  name,
  category: category === null ? null : { builtin: 'OST_X', name: category },
});
const TYPES = [
  type('Single', 'Type 10', 'Doors'),
  type('Single', 'Type 2', 'Doors'),
  type('Desk', '600 wide', 'Furniture'),
  type(null, 'Opening', null),
];

test.for([
  ['', false, ['Desk: 600 wide', 'Opening: Opening', 'Single: Type 2, Type 10']],
  ['', true, ['Doors › Single: Type 2, Type 10', 'Furniture › Desk: 600 wide', 'Other › Opening: Opening']],
  [' FURN', false, ['Desk: 600 wide']],
  ['600', false, ['Desk: 600 wide']],
  ['null', false, []],
] as const)('a search for "%s" finds types by family, with categories: %s', ([search, byCategory, found]) => {
  const shown = typeFamilies(TYPES, search, byCategory).map(
    ({ label, types }) => `${label}: ${types.map(({ name }) => name).join(', ')}`,
  );
  expect(shown).toEqual(found);
});
