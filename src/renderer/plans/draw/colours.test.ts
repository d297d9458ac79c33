import { expect, test } from 'vitest';
import type { Rgb } from '../../../shared/cad/plan';
import { cssColour, LIGHT_PAPER, mapColourToPaper, parseCssColour, shadedColour } from './colours';

const DARK = { rgb: [18 / 255, 18 / 255, 22 / 255], dark: true } as const;

test.each([
  ['#fff', 'rgb(255,255,255)'],
  [' #1A2b3C ', 'rgb(26,43,60)'],
  ['rgb(18, 18, 22)', 'rgb(18,18,22)'],
  ['rgba(1 2 3 / 0.5)', 'rgb(1,2,3)'],
  ['#12345', null],
  ['transparent', null],
])('parses the colour %j', (text, expected) => {
  const colour = parseCssColour(text);
  expect(colour && cssColour(colour)).toBe(expected);
});

test.each<[name: string, colour: Rgb, isLine: boolean, expected: string]>([
  ['a white area becomes the paper', [1, 1, 1], false, 'rgb(18,18,22)'],
  ['a black line becomes a light grey', [0, 0, 0], true, 'rgb(230,230,230)'],
  ['a white line stays visible', [1, 1, 1], true, 'rgb(148,148,148)'],
  ['a red area keeps its hue', [1, 0, 0], false, 'rgb(250,0,0)'],
])('on dark paper, %s', (_name, colour, isLine, expected) => {
  expect(cssColour(mapColourToPaper(colour, DARK, isLine))).toBe(expected);
  expect(mapColourToPaper(colour, LIGHT_PAPER, isLine)).toBe(colour);
});

test('a grey area on dark paper takes on the tint of the paper and is darkened by its shade', () => {
  const [red, , blue] = mapColourToPaper([0.5, 0.5, 0.5], DARK);
  expect(blue).toBeGreaterThan(red);
  const shaded = shadedColour([0.4, 0.4, 0.4], 0.8, DARK);
  expect(shaded[0]).toBeCloseTo(red * (1 - 0.2 * 1.55));
});
