import { expect, test } from 'vitest';
import { lengthIn, numberIn } from './typedNumber';

test.each<[string, number | null]>([
  ['1,234.5', 1234.5],
  ['1 234,5', 1234.5],
  ['1,5', 1.5],
  ['0,125', 0.125],
  ['-12,345,678', -12_345_678],
  ['1.234,56', null],
  ['0x10', null],
  ['', null],
])('"%s" is typed for the number %s', (typed, number) => {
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
  [`11'6`, null],
  ['ten', null],
  ['mm', null],
])('"%s" is typed for %s m', (typed, metres) => {
  expect(lengthIn(typed)).toEqual(metres === null ? null : expect.closeTo(metres, 9));
});
