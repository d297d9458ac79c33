import { expect, test } from 'vitest';
import { detectLevels } from './detectLevels';

const times = (count: number, height: number) => Array<number>(count).fill(height);

test.each<[string, readonly number[], readonly number[]]>([
  ['three meshes', times(3, 0), []],
  ['a height that lies close above a level', [...times(4, 0), ...times(3, 3), ...times(3, 4.2)], [0, 3]],
  ['heights that few meshes share', [...times(100, 0.2), ...times(5, 3)], [0]],
  ['levels under the ground', [...times(3, 0), ...times(3, -2.8)], [-3, 0]],
])('levels of %s', (_case, bottoms, expected) => {
  const levels = detectLevels(bottoms);
  expect(levels.map(({ elevation }) => elevation)).toEqual(expected);
  expect(levels.map(({ name }) => name)).toEqual(expected.map((_, at) => `Level ${at + 1}`));
});
