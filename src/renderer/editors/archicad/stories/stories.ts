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

/** Ordered from the lowest to the highest. */
export type Stories = readonly ArchicadStory[];

export const STORY_LIMIT_TEXT = "Archicad's API adds and deletes stories at the top or bottom only";

/** Returns null if Archicad does not respond. */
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
  /** Changes the height of a story and moves all stories above it. */
  height(stories: Stories, index: number, height: number): Stories {
    const by = height - (stories.find((story) => story.index === index)?.height ?? height);
    return changed(stories, index, { height }).map((story) =>
      story.index > index ? { ...story, level: story.level + by } : story,
    );
  },
  /** Moves a story between its neighbours, which stay in place. */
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
  /** Number of elements on the story. */
  readonly count: number;
}

/** Returns the deleted stories that still contain elements. */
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

/** Returns the question that is asked before stories are deleted together with their elements. */
export function deletionQuestion(removed: readonly Omit<RemovedStory, 'index'>[]) {
  const count = removed.reduce((sum, story) => sum + story.count, 0);
  const isOne = removed.length === 1;
  const subject = count === 1 ? 'An element stands' : `${count} elements stand`;
  const verb = count === 1 ? 'goes' : 'go';
  return {
    title: `Delete ${removed.map(({ name }) => name).join(' and ')}?`,
    description: `${subject} on ${isOne ? 'it' : 'them'} and ${verb} with ${isOne ? 'the story' : 'the stories'}. Dolva cannot undo this; Archicad's own Undo can.`,
  };
}
