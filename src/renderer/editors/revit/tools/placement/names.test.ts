import { expect, test } from 'vitest';
import { planElement } from '../../../../plans/testing/planOf';
import { isRevitGridNameTaken, nextRevitGridName, nextRevitLevelName, nextRevitRoomNumber } from './names';

const at = { x: 0, y: 0 };

const grids = (...names: readonly string[]) => ({
  elements: names.map((text, index) =>
    // The ids 9 and 10 would be in the wrong order if they were compared as strings.
    planElement('Grid', String(index + 9), { label: { text, position: at } }),
  ),
});

test.each([
  [['A', 'B', 'C'], 'D'],
  [['Z'], 'AA'],
  [['1', '2', '10'], '11'],
  [[], '1'],
  [['A-1', 'Grid-North'], 'A-2'],
  [['2', '1'], '3'],
])('after the grids %j, the next one is %s', (names, next) => {
  expect(nextRevitGridName(grids(...names))).toBe(next);
});

test("a trailing space doesn't make a name unique", () => {
  expect(isRevitGridNameTaken(grids('1'), '1 ')).toBe(true);
});

test('the next room number follows the highest one, independent of spaces', () => {
  const zone = (category: string) => (number: string, index: number) =>
    planElement('Zone', `${category}${index}`, {
      zone: { name: '', number, category, stamp: at, stampAngle: 0, outline: [], holes: [] },
    });
  const rooms = ['101', '102A', '204'].map(zone('revit:room'));
  const plan = { elements: [...rooms, ...['205'].map(zone('revit:space'))] };
  expect(nextRevitRoomNumber(plan, 'revit:room')).toBe('205');
  expect(nextRevitRoomNumber(plan)).toBe('206');
  expect(nextRevitRoomNumber({ elements: [] })).toBe('1');
});

test.each([
  [['Level 1', 'Level 2', 'Roof'], 'Level 3'],
  [['Ground', 'Roof'], 'Level 3'],
  [['Level 3', 'Level 2', 'Roof'], 'Level 4'],
])('above the levels %j, the next one is %s', (names, next) => {
  expect(nextRevitLevelName(names.map((name, index) => ({ name, elevation_m: index * 3 })))).toBe(next);
});
