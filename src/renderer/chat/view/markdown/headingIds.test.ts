import { expect, test } from 'vitest';
import { headingIds } from './headingIds';

test('names headings as links within a document refer to them', () => {
  expect(headingIds(['1. Türen & Tore', 'Roof (flat)', 'Notes', 'Notes'])).toEqual([
    '1-türen--tore',
    'roof-flat',
    'notes',
    'notes-1',
  ]);
});
