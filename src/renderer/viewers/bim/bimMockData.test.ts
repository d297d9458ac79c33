import { expect, test } from 'vitest';
import { bimMockData, fnv1a32 } from './bimMockData';

test('the example depends only on the file name', () => {
  expect([fnv1a32(''), fnv1a32('abc')]).toEqual([2_166_136_261, 440_920_331]);
  const storeys = ['pump.rfa', 'pump.rfa', 'valve.rfa', 'fan.rfa'].map(
    (name) => bimMockData('revit', name).levels.length,
  );
  expect(storeys[1]).toBe(storeys[0]);
  expect(new Set(storeys).size).toBeGreaterThan(1);
  const { levels } = bimMockData('navisworks', 'site.nwd');
  expect(levels.slice(0, 4)).toEqual(['Architecture', 'Structure', 'MEP', 'Ground floor']);
});
