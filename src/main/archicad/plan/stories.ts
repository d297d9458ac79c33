import { storiesIn, storyTitle } from '../../../shared/cad/archicad/answers/stories';
import type { PlanStory } from '../../../shared/cad/plan';
import { numberOr } from '../../../shared/read';
import { type PlanCommandClient, planCommandClient } from './client';

export interface StoryReading {
  /** Ordered by index. */
  readonly stories: readonly PlanStory[];
  readonly activeStory: number;
}

export async function readStories(client: PlanCommandClient): Promise<StoryReading> {
  const response = await client.tapir('GetStories');
  const stories = storiesIn(response).map(({ dispOnSections: _, ...story }) => ({
    ...story,
    name: storyTitle(story),
  }));
  return { stories, activeStory: numberOr(response.actStory, stories[0]?.index ?? 0) };
}

/** The caller must hold the port's lock. */
export async function readPlanStories(port: number): Promise<readonly PlanStory[]> {
  return (await readStories(planCommandClient(port))).stories;
}
