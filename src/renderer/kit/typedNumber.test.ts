import { expect, test } from 'vitest';
import { lengthIn, numberIn, valueIn } from './typedNumber';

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
  ['1/0', null],
  ['1e-6', 0.000001],
  ['0x10', null],
  ['', null],
])('"%s" is read as the number %s', (typed, number) => {
  expect(numberIn(typed)).toBe(number);
});

test.each<[string, number | null]>([
  ['3,000', 3],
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
