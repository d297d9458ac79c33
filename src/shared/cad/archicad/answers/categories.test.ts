import { expect, test } from 'vitest';
import { NULL_GUID } from '../guids';
import { categoriesIn, categoryValuesIn } from './categories';

const CATEGORY = 'A1B2C3D4-0000-4000-A000-000000000001';
const INSIDE = 'A1B2C3D4-0000-4000-A000-000000000002';
const OUTSIDE = 'A1B2C3D4-0000-4000-A000-000000000003';

test('reads all values of a category, including hidden ones', () => {
  const position = {
    categoryId: { guid: CATEGORY },
    type: 'Position',
    name: 'Lage',
    values: [
      { categoryValueId: { guid: INSIDE }, name: 'Innen', isVisibleOnUI: true },
      { categoryValueId: { guid: OUTSIDE }, name: '', isVisibleOnUI: false },
      { name: 'Without a GUID' },
    ],
  };
  const categories = [position, { ...position, type: '' }, { ...position, categoryId: undefined }];
  expect(categoriesIn({ categories })).toEqual([
    {
      guid: CATEGORY,
      type: 'Position',
      name: 'Lage',
      values: [
        { guid: INSIDE, name: 'Innen', isVisible: true },
        { guid: OUTSIDE, name: OUTSIDE, isVisible: false },
      ],
    },
  ]);
});

test('leaves out categories in which an element has no value', () => {
  const categoryValues = [
    { type: 'Position', categoryValueId: { guid: INSIDE }, name: 'Innen' },
    { type: 'StructuralFunction', categoryValueId: { guid: NULL_GUID } },
  ];
  expect(categoryValuesIn({ categoryValues })).toEqual([{ type: 'Position', guid: INSIDE, name: 'Innen' }]);
});
