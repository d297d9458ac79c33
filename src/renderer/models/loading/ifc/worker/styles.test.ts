import { expect, test } from 'vitest';
import type { Colour } from '../records';
import { styleForGeometry } from './styles';

const grey: Colour = [0.5, 0.5, 0.5, 1];
const red: Colour = [1, 0, 0, 1];
const colours = new Map([
  ['Concrete', grey],
  ['Tile', red],
]);

test.each<[string, readonly string[], Colour, string | undefined]>([
  ['the nearest of its styles', ['Tile', 'Concrete'], [0.505, 0.5, 0.5, 1], 'Concrete'],
  ['none if no colour is similar', ['Tile', 'Concrete'], [0.52, 0.5, 0.5, 1], undefined],
  ['the only one if its colour is unknown', ['Glass'], red, 'Glass'],
  ['none of several without a colour', ['Glass', 'Steel'], red, undefined],
])('a geometry without a style gets %s', (_case, styles, colour, expected) => {
  const index = { byItem: new Map([[7, 'Own']]), byProduct: new Map([[1, styles]]), colours };
  expect(styleForGeometry(index, 1, 5, colour)).toBe(expected);
  expect(styleForGeometry(index, 1, 7, colour)).toBe('Own');
});
