import { expect, test } from 'vitest';
import { planElement } from '../../../plans/testing/planOf';
import { deletionQuestion, removedStories, type Stories, storiesDiffer, storyEdits } from './stories';

const STORIES: Stories = [0, 1, 2].map((index) => ({
  index,
  name: `Story ${index}`,
  level: 3 * index,
  height: 3,
  dispOnSections: true,
}));

const levels = (stories: Stories) => stories.map(({ index, level, height }) => [index, level, height]);

test.each<[string, Stories, (readonly number[])[]]>([
  [
    'a changed height moves all stories above',
    storyEdits.height(STORIES, 0, 3.5),
    [
      [0, 0, 3.5],
      [1, 3.5, 3],
      [2, 6.5, 3],
    ],
  ],
  [
    'a changed elevation moves one story',
    storyEdits.level(STORIES, 1, 2.5),
    [
      [0, 0, 2.5],
      [1, 2.5, 3.5],
      [2, 6, 3],
    ],
  ],
  [
    'a story can be added on top',
    storyEdits.insertAbove(STORIES).slice(2),
    [
      [2, 6, 3],
      [3, 9, 3],
    ],
  ],
  [
    'a story can be added below',
    storyEdits.insertBelow(STORIES).slice(0, 2),
    [
      [-1, -3, 3],
      [0, 0, 3],
    ],
  ],
])('%s', (_, stories, expected) => {
  expect(levels(stories)).toEqual(expected);
});

test('a change of only the height of the top story is ignored', () => {
  expect(storiesDiffer(STORIES, storyEdits.height(STORIES, 2, 4))).toBe(false);
  expect(storiesDiffer(STORIES, storyEdits.height(STORIES, 1, 4))).toBe(true);
});

test('confirmation is only requested for deleted stories that contain elements', () => {
  const on = (story: number, count: number) =>
    Array.from({ length: count }, (_, at) => planElement('Wall', `${story} ${at}`, { story }));
  const left = storyEdits.remove(storyEdits.remove(STORIES, 2), 1);
  expect(removedStories(STORIES, left, on(0, 2))).toEqual([]);
  expect(deletionQuestion(removedStories(STORIES, left, [...on(1, 1), ...on(2, 2)]))).toEqual({
    title: 'Delete 1. Story 1 and 2. Story 2?',
    description:
      "3 elements stand on them and go with the stories. Dolva cannot undo this; Archicad's own Undo can.",
  });
  expect(deletionQuestion([{ name: '2. Attic', count: 1 }]).description).toMatch(
    'An element stands on it and goes with the story.',
  );
});
