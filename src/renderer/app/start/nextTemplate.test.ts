import { expect, test } from 'vitest';
import { nextTemplate } from './nextTemplate';

const unavailable = new Set(['archicad-29', 'archicad-28', 'archicad-27']);

test.each([
  ['empty', -1, 'revit-navisworks'],
  ['revit-navisworks', 1, 'empty'],
  ['archicad-30', 1, 'revit'],
  ['revit', -1, 'archicad-30'],
] as const)('from %s, an arrow key (%i) selects %s', (selected, step, next) => {
  expect(nextTemplate(selected, step, unavailable)).toBe(next);
});
