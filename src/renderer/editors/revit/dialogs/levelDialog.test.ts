import { expect, test } from 'vitest';
import { elevationOfText, stripScale } from './RevitLevelDialog';

test.each([
  ['2500,5 mm', 2.5005],
  ['-300MM', -0.3],
  ['', null],
  ['3 m', null],
])('"%s" is typed for %j m', (typed, metres) => {
  expect(elevationOfText(typed)).toBe(metres);
});

test('the height is picked where it is drawn, in steps of five centimetres', () => {
  const { yOf, elevationAt } = stripScale([0, 3.1, 8.4]);
  expect([3.1, 5.26, -0.5].map((height) => elevationAt(yOf(height)))).toEqual([3.1, 5.25, -0.5]);
  expect(yOf(8.4)).toBeLessThan(yOf(0));
});
