import { expect, test } from 'vitest';
import { bimMockData, fnv1a32 } from './bimMockData';

test('the same name always has the same content, another name another', () => {
  expect([fnv1a32(''), fnv1a32('abc')]).toEqual([2_166_136_261, 440_920_331]);
  expect(bimMockData('revit', 'pump.rfa')).toEqual(bimMockData('revit', 'pump.rfa'));
  expect(bimMockData('revit', 'pump.rfa').groups).not.toEqual(bimMockData('revit', 'pumq.rfa').groups);
  const { levels, groups } = bimMockData('navisworks', 'site.nwd');
  expect(levels.slice(0, 4)).toEqual(['Architecture', 'Structure', 'MEP', 'Ground floor']);
  expect(groups.map(({ name }) => name)).toContain('Viewpoints');
});
