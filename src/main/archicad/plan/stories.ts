import type { PlanStory } from '../../../shared/cad/plan';
import { numberOr, recordsOf } from '../../../shared/read';
import { filledOr, textIfAny } from '../values';
import { type PlanCommandClient, planCommandClient } from './client';

export interface StoryReading {
  /** Ascending by index. */
  readonly stories: readonly PlanStory[];
  readonly activeStory: number;
}

export async function readStories(client: PlanCommandClient): Promise<StoryReading> {
  const { stories: listed, actStory } = await client.tapir('GetStories');
  const stories = recordsOf(listed)
    .map((entry) => {
      const index = numberOr(entry.index, 0);
      return {
        index,
        name: filledOr(entry.name, `Story ${index}`),
        level: numberOr(entry.level, 0),
        height: numberOr(entry.height, 0),
        ifcId: textIfAny(entry.ifcId),
      };
    })
    .sort((a, b) => a.index - b.index);
  return { stories, activeStory: numberOr(actStory, stories[0]?.index ?? 0) };
}

/** Call it under the port's lock. */
export async function readPlanStories(port: number): Promise<readonly PlanStory[]> {
  return (await readStories(planCommandClient(port))).stories;
}
