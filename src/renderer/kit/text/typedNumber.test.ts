import { afterEach, expect, test, vi } from 'vitest';
import { areaText, lengthIn, lengthText, numberIn, type TypedKind, valueIn } from './typedNumber';

/** Simulates a system that writes 1.5 with this character. */
const writeDecimals = (sign: string) =>
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue(`1${sign}5`);
afterEach(() => void vi.restoreAllMocks());

test.each<[string, number | null]>([
  ['1,234.5', 1234.5],
  ['1 234,5', 1234.5],
  ['1,5', 1.5],
  ['0,125', 0.125],
  ['-12,345,678', -12_345_678],
  ['-1 3/4', -1.75],
  ['3/4', 0.75],
  ['1.234,56', null],
  ['12,34,567', null],
  ['1 2', null],
  ['5²', null],
  ['1/0', null],
  ['1e-6', 0.000001],
  ['0x10', null],
  ['', null],
])('"%s" is read as the number %s', (typed, number) => {
  expect(numberIn(typed)).toBe(number);
});

// What "2,750" means depends on the system, but only for plain numbers.
test.each<[typed: string, kind: TypedKind, withComma: number | null, withPoint: number | null]>([
  ['2,750', 'number', 2.75, 2750],
  ['-2,750', 'number', -2.75, -2750],
  ['2.750', 'number', 2.75, 2.75],
  ['1,234.5', 'number', 1234.5, 1234.5],
  ['12,345,678', 'number', 12_345_678, 12_345_678],
  ['1.234,5', 'number', null, null],
  ['２，７５０', 'number', 2.75, 2750],
  ['2,800', 'length', 2.8, 2.8],
  ['2.800', 'length', 2.8, 2.8],
  ['1.250 m', 'length', 1.25, 1.25],
  ['２８００', 'length', 2.8, 2.8],
  ['22,125', 'angle', 22.125, 22.125],
])('"%s" as a %s is %s with a decimal comma and %s with a point', (typed, kind, withComma, withPoint) => {
  writeDecimals(',');
  expect(valueIn(kind, typed)).toBe(withComma);
  writeDecimals('.');
  expect(valueIn(kind, typed)).toBe(withPoint);
});

test.each<[string, number | null]>([
  ['3,000', 3],
  ['12.800 mm', 12.8],
  ['1.250,5', 1.2505],
  ['12.7', 0.0127],
  ['2.75', null],
  ['2,75', null],
  ['-3,00', null],
  ['12.50', null],
  ['400123,45', null],
  ['1 3/4', null],
  ['2.75mm', 0.00275],
  ['0,00', 0],
  ['7 500 mm', 7.5],
  ['-300MM', -0.3],
  ['2500,5', 2.5005],
  ['3.5m', 3.5],
  ['1,250 m', 1.25],
  ['350 cm', 3.5],
  [`11'6"`, 3.5052],
  [`3'-6"`, 1.0668],
  ['3 ft 6 in', 1.0668],
  ['-6in', -0.1524],
  [`5'1/2"`, 1.5367],
  [`5'-3 1/2"`, 1.6129],
  [`-3/4"`, -0.01905],
  [`11'6`, null],
  [`5'--3"`, null],
  ['0.8km', null],
  ['ten', null],
  ['mm', null],
])('"%s" is read as %s m', (typed, metres) => {
  expect(lengthIn(typed)).toEqual(metres === null ? null : expect.closeTo(metres, 9));
});

test.each([
  ['share', '75,5', 75.5],
  ['share', '12.5 %', 12.5],
  ['share', '1,125%', 1.125],
  ['angle', '-22,5°', -22.5],
  ['angle', '7 1/2', 7.5],
  ['angle', '30m', null],
] as const)('%s: "%s" is read as %s', (kind, typed, value) => {
  expect(valueIn(kind, typed)).toBe(value);
});

test.each([
  [lengthText(2.7504), '2750 mm'],
  [lengthText(-0.0025), '-2 mm'],
  [lengthText(1234.5678), '1234568 mm'],
  [lengthText(2.755, 'm'), '2.75 m'],
  [lengthText(3, 'm'), '3.00 m'],
  [areaText(12.4), '12.40 m²'],
  [areaText(1234.567), '1234.57 m²'],
])('writes %s', (text, expected) => {
  expect(text).toBe(expected);
});
