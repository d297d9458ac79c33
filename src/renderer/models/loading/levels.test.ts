import { expect, test } from 'vitest';
import { detectLevels, levelsOf } from './levels';

const times = (count: number, height: number) => Array<number>(count).fill(height);

test.each<[string, readonly number[], readonly number[]]>([
  ['three meshes', times(3, 0), []],
  ['a height just above a level', [...times(4, 0), ...times(3, 3), ...times(3, 4.2)], [0, 3]],
  ['heights that few meshes share', [...times(100, 0.2), ...times(5, 3)], [0.2]],
  ['levels below ground', [...times(3, 0), ...times(3, -2.8)], [-2.8, 0]],
  [
    'floors with sills and slabs between them',
    [
      ...times(20, 0),
      ...times(9, 0.9),
      ...times(4, 2.65),
      ...times(12, 2.9),
      ...times(8, 3.7),
      ...times(5, 5.65),
    ],
    [0, 2.9, 5.65],
  ],
])('levels are guessed for %s', (_case, bottoms, expected) => {
  const levels = detectLevels(bottoms);
  expect(levels.map(({ elevation }) => elevation)).toEqual(expected);
  expect(levels.map(({ name }) => name)).toEqual(expected.map((_, at) => `Level ${at + 1}`));
});

test('a level has the height stated in the file, or else that of most elements on it', () => {
  const standing: readonly (readonly [storey: string, bottoms: readonly number[]])[] = [
    ['Upper', [3, 3.01, 2.99, 2.7, 3.9, 3.9]],
    // Slabs reach below the floor, and windows are above it.
    ['ground ', [-0.3, 0, 0, 0, 0.9, 0.9, 0.9, 0.9]],
    ['Attic', [6.2]],
  ];
  const placed = standing.flatMap(([storey, bottoms]) =>
    bottoms.map((bottom, at) => ({ id: `${storey} ${at}`, storey, bottom })),
  );
  const ofElements = new Map(placed.map(({ id, bottom }) => [id, bottom]));
  const named = [{ name: 'Attic', elevation: 6 }, { name: 'Upper' }, { name: 'Ground' }, { name: 'Empty' }];
  expect(levelsOf(named, placed, { ofMeshes: [], ofElements })).toEqual([
    { name: 'Ground', elevation: 0, isGuessed: true },
    { name: 'Upper', elevation: 3, isGuessed: true },
    { name: 'Attic', elevation: 6 },
  ]);
});
