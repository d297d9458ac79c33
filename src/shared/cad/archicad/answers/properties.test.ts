import { expect, test } from 'vitest';
import { propertiesIn } from './properties';

const GUID = 'A1B2C3D4-0000-4000-A000-000000000001';
const rating = {
  propertyId: { guid: GUID },
  propertyType: 'Custom',
  propertyGroupName: 'Fire',
  propertyName: 'Rating',
  propertyDescription: 'As in the fire plan',
  propertyCollectionType: 'SingleChoiceEnumeration',
  propertyValueType: 'String',
  propertyMeasureType: 'Default',
  propertyIsEditable: true,
  isExpressionBased: false,
};
const choice = (displayValue: string, nonLocalizedValue: string) => ({
  enumValue: { displayValue, nonLocalizedValue },
});

test.each([
  [
    'a property of the project',
    rating,
    {
      guid: GUID,
      name: 'Rating',
      group: 'Fire',
      description: 'As in the fire plan',
      source: 'Custom',
      type: 'String',
      collection: 'SingleChoiceEnumeration',
      measure: 'Default',
      isEditable: true,
      isExpression: false,
      choices: null,
    },
  ],
  [
    'a property that Archicad computes',
    { ...rating, isExpressionBased: true },
    { isEditable: false, isExpression: true },
  ],
  ['a locked property', { ...rating, propertyIsEditable: false }, { isEditable: false, isExpression: false }],
  [
    'a property with choices, some without a name in this language',
    { ...rating, possibleEnumValues: [choice('Außen', 'ext'), choice('', 'int'), { displayValue: 'F90' }] },
    {
      choices: new Map([
        ['ext', 'Außen'],
        ['int', 'int'],
        ['F90', 'F90'],
      ]),
    },
  ],
  [
    'a property of which an older add-on returns only the GUID',
    { propertyId: { guid: GUID } },
    { name: GUID, group: '', source: 'StaticBuiltIn', collection: 'Single', isEditable: true, choices: null },
  ],
])('%s', (_, entry, expected) => {
  expect(propertiesIn({ properties: [entry, { propertyName: 'Without a GUID' }] })).toEqual([
    expect.objectContaining(expected),
  ]);
});
