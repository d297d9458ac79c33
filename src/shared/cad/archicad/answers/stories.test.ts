import { expect, test } from 'vitest';
import { type ArchicadStory, storiesIn, storyTitle } from './stories';

const ground = { index: 0, name: 'Ground', level: 0, height: 3.2, dispOnSections: true };

test.each<[string, unknown, readonly ArchicadStory[]]>([
  [
    'the lowest story comes first',
    [
      { ...ground, floorId: 1, ifcId: '2hQ$x' },
      { index: -1, name: 'Cellar', level: -2.8, height: 2.8, dispOnSections: false, floorId: 2, ifcId: '' },
    ],
    [
      { index: -1, name: 'Cellar', level: -2.8, height: 2.8, dispOnSections: false },
      { ...ground, ifcId: '2hQ$x' },
    ],
  ],
  [
    'missing fields get defaults, and the name stays empty',
    [{ index: 2 }],
    [{ index: 2, name: '', level: 0, height: 3, dispOnSections: true }],
  ],
  ['entries without an index are left out', [null, { name: 'Attic' }, ground], [ground]],
  ['a response without a list has no stories', undefined, []],
])('%s', (_, stories, expected) => {
  expect(storiesIn({ stories, actStory: 0 })).toEqual(expected);
});

test('the title of a story without a name contains its index', () => {
  expect([storyTitle(ground), storyTitle({ index: 2, name: '' })]).toEqual(['Ground', 'Story 2']);
});
