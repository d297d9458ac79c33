import {
  type ArchicadStory,
  DEFAULT_STORY_HEIGHT,
  storiesIn,
  storyTitle,
  writtenStory,
} from '../../../../shared/cad/archicad/answers/stories';
import type { OpStory } from '../../../../shared/cad/archicad/operations';
import type { PlanElement } from '../../../../shared/cad/plan';
import { readArchicad } from '../archicadReads';

/** From the lowest up. */
export type Stories = readonly ArchicadStory[];

export const STORY_LIMIT_TEXT = "Archicad's API adds and deletes stories at the top or bottom only";

/** Null when Archicad does not answer. */
export async function readStories(path: string): Promise<Stories | null> {
  const response = await readArchicad(path, 'GetStories');
  return Array.isArray(response?.stories) ? storiesIn(response) : null;
}

const changed = (stories: Stories, index: number, change: Partial<ArchicadStory>): Stories =>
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

function newStory(index: number, level: number): ArchicadStory {
  return { index, name: 'New Story', level, height: DEFAULT_STORY_HEIGHT, dispOnSections: true };
}

export const writtenStories = (stories: Stories): readonly OpStory[] => stories.map(writtenStory);

export function storiesDiffer(a: Stories, b: Stories): boolean {
  return JSON.stringify(writtenStories(a)) !== JSON.stringify(writtenStories(b));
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
    .map((story) => ({
      index: story.index,
      name: `${story.index}. ${storyTitle(story)}`,
      count: elements.filter((element) => element.story === story.index).length,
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
