import { expect, test } from 'vitest';
import { type FieldUnit, infoUnits } from './units';

test.each<[FieldUnit, number, string]>([
  ['mm', 0.12345, '123.5'],
  ['mm', -0.00001, '0'],
  ['deg', Math.PI / 2, '90'],
  ['num', 0.0000004, '0'],
  ['num', 0.000001, '0.000001'],
  ['pen', 3, '3'],
])('in the unit %s, %d is shown as "%s"', (unit, value, text) => {
  expect(infoUnits[unit].toText(value)).toBe(text);
});
