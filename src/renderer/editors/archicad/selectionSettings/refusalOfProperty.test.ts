import { expect, test } from 'vitest';
import { refusalOfProperty } from './refusalOfProperty';

test.each<[type: string, measure: string, value: string | null, typed: string, isValid: boolean]>([
  ['Real', 'Default', '', '0,24', true],
  ['Real', 'Default', '', 'thin', false],
  ['Real', 'Area', '', '3.5 m²', true],
  ['Real', 'Area', '', 'large', false],
  ['Integer', 'Default', '', '2.5', false],
  ['Integer', 'Default', '2', '', true],
  ['Boolean', 'Default', 'True', 'maybe', false],
  ['Boolean', 'Default', 'True', 'false', true],
  ['Boolean', 'Default', 'Wahr', 'Falsch', true],
  ['String', 'Default', '', 'thin', true],
])('a property of type %s (%s) with the value %j takes %j: %s', (type, measure, value, typed, isValid) => {
  expect(refusalOfProperty({ name: 'U-Value', type, measure, value }, typed) === null).toBe(isValid);
});
