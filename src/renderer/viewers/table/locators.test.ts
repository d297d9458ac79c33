import { expect, test } from 'vitest';
import { csvLocator, sheetLocator } from './locators';

test.each([
  [{ r1: 4, r2: 4, c1: 1, c2: 1 }, 'Row 4 · Width', 'Doors!D4', "'Owner''s areas'!D4"],
  [{ r1: 4, r2: 6, c1: 0, c2: 1 }, 'Rows 4–6 · Door–Width', 'Doors!C4:D6', "'Owner''s areas'!C4:D6"],
  // The last column has no name.
  [{ r1: 4, r2: 4, c1: 0, c2: 2 }, 'Row 4', 'Doors!C4:E4', "'Owner''s areas'!C4:E4"],
])('describes the cells %j', (cells, csv, sheet, quoted) => {
  expect(csvLocator(cells, ['Door', 'Width', ''])).toBe(csv);
  expect(['Doors', "Owner's areas"].map((name) => sheetLocator(cells, name, ['C', 'D', 'E']))).toEqual([
    sheet,
    quoted,
  ]);
});
