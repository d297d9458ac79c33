import type { PlanDocument, PlanStory } from '../plan';

/**
 * Finds a story in a newer list of its project. Archicad renumbers the stories when one is inserted or deleted
 * between them, so the index only counts if Archicad reports no permanent ids.
 */
export function findStory<Story extends Pick<PlanStory, 'index' | 'ifcId'>>(
  { index, ifcId }: Pick<PlanStory, 'index' | 'ifcId'>,
  stories: readonly Story[],
): Story | undefined {
  const hasIds = ifcId !== undefined && stories.some((story) => story.ifcId !== undefined);
  return stories.find((story) => (hasIds ? story.ifcId === ifcId : story.index === index));
}

/**
 * Returns a function that converts the numbers of stories in an older list to those in a newer one. It returns
 * undefined for a deleted story, and leaves numbers alone that were not in the older list, such as those of
 * worksheets. Returns null if no number has changed.
 */
export function renumberStories(
  before: readonly PlanStory[],
  now: readonly PlanStory[],
): ((index: number) => number | undefined) | null {
  const numbers = new Map(before.map((story) => [story.index, findStory(story, now)?.index]));
  if ([...numbers].every(([old, index]) => old === index)) return null;
  return (index) => (numbers.has(index) ? numbers.get(index) : index);
}

/**
 * Returns the plan with a newer list of stories. Elements get the new numbers of their stories, and elements of deleted
 * stories are left out.
 */
export function withStories(plan: PlanDocument, stories: readonly PlanStory[]): PlanDocument {
  const numberOf = renumberStories(plan.stories, stories);
  if (!numberOf) return { ...plan, stories };
  return {
    ...plan,
    stories,
    activeStory: numberOf(plan.activeStory) ?? stories[0]?.index ?? 0,
    elements: plan.elements.flatMap((element) => {
      const story = numberOf(element.story);
      return story === undefined ? [] : { ...element, story };
    }),
  };
}
