import type { OpStory } from '../../../../shared/cad/archicad/operations';
import type { PlanElement } from '../../../../shared/cad/plan';
import { readArchicad, recordsOf } from '../archicadReads';

/** Lengths are metres. */
export interface Story extends OpStory {
  readonly height: number;
}

/** From the lowest up. */
export type Stories = readonly Story[];

export const STORY_LIMIT_TEXT = "Archicad's API adds and deletes stories at the top or bottom only";
const DEFAULT_STORY_HEIGHT = 3;

/** Null when Archicad does not answer. */
export async function readStories(path: string): Promise<Stories | null> {
  const answer = await readArchicad(path, 'GetStories');
  if (!answer || !Array.isArray(answer.stories)) return null;
  const numberOr = (value: unknown, otherwise: number) =>
    typeof value === 'number' && Number.isFinite(value) ? value : otherwise;
  return recordsOf(answer, 'stories')
    .flatMap((story) => {
      const index = numberOr(story?.index, Number.NaN);
      if (Number.isNaN(index)) return [];
      return {
        index,
        name: typeof story?.name === 'string' ? story.name : '',
        level: numberOr(story?.level, 0),
        height: numberOr(story?.height, DEFAULT_STORY_HEIGHT),
        dispOnSections: story?.dispOnSections !== false,
      };
    })
    .sort((a, b) => a.index - b.index);
}

const changed = (stories: Stories, index: number, change: Partial<Story>): Stories =>
  stories.map((story) => (story.index === index ? { ...story, ...change } : story));

export const storyEdits = {
  name: (stories: Stories, index: number, name: string) => changed(stories, index, { name }),
  onSections: (stories: Stories, index: number, dispOnSections: boolean) =>
    changed(stories, index, { dispOnSections }),
  /** Moves the stories above along. */
  height(stories: Stories, index: number, height: number): Stories {
    const by = height - (stories.find((story) => story.index === index)?.height ?? height);
    return changed(stories, index, { height }).map((story) =>
      story.index > index ? { ...story, level: story.level + by } : story,
    );
  },
  /** Moves this story alone, between its neighbours. */
  level(stories: Stories, index: number, level: number): Stories {
    const above = stories.find((story) => story.index === index + 1);
    return stories.map((story) => {
      if (story.index === index)
        return { ...story, level, height: above ? above.level - level : story.height };
      return story.index === index - 1 ? { ...story, height: level - story.level } : story;
    });
  },
  insertAbove(stories: Stories): Stories {
    const top = stories.at(-1);
    if (!top) return stories;
    return [...stories, newStory(top.index + 1, top.level + top.height)];
  },
  insertBelow(stories: Stories): Stories {
    const bottom = stories[0];
    if (!bottom) return stories;
    return [newStory(bottom.index - 1, bottom.level - DEFAULT_STORY_HEIGHT), ...stories];
  },
  remove: (stories: Stories, index: number) => stories.filter((story) => story.index !== index),
};

function newStory(index: number, level: number): Story {
  return { index, name: 'New Story', level, height: DEFAULT_STORY_HEIGHT, dispOnSections: true };
}

/** As Archicad is told: heights follow from the levels. */
export function withoutHeights(stories: Stories): readonly OpStory[] {
  return stories.map(({ height, ...story }) => story);
}

export function storiesDiffer(a: Stories, b: Stories): boolean {
  return JSON.stringify(withoutHeights(a)) !== JSON.stringify(withoutHeights(b));
}

export interface RemovedStory {
  readonly index: number;
  readonly name: string;
  /** How many elements stand on it. */
  readonly count: number;
}

/** The stories that would take elements along. */
export function removedStories(
  before: Stories,
  after: Stories,
  elements: readonly PlanElement[],
): readonly RemovedStory[] {
  const kept = new Set(after.map(({ index }) => index));
  return before
    .filter(({ index }) => !kept.has(index))
    .map(({ index, name }) => ({
      index,
      name: `${index}. ${name}`,
      count: elements.filter(({ story }) => story === index).length,
    }))
    .filter(({ count }) => count > 0);
}

/** What is asked before stories go with what stands on them. */
export function deletionQuestion(removed: readonly Omit<RemovedStory, 'index'>[]) {
  const count = removed.reduce((sum, story) => sum + story.count, 0);
  const isOne = removed.length === 1;
  const who = count === 1 ? 'An element stands' : `${count} elements stand`;
  const go = count === 1 ? 'goes' : 'go';
  return {
    title: `Delete ${removed.map(({ name }) => name).join(' and ')}?`,
    description: `${who} on ${isOne ? 'it' : 'them'} and ${go} with ${isOne ? 'the story' : 'the stories'}. Dolva cannot undo this; Archicad's own Undo can.`,
  };
}
