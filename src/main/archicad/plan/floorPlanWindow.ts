import { textOr } from '../../../shared/read';
import { ignoreFailure, type PlanCommandClient, planCommandClient } from './client';

const FLOOR_PLAN = 'FloorPlan';

export async function floorPlanInFront(port: number): Promise<boolean> {
  const answer = await planCommandClient(port)
    .tapir('GetCurrentWindowType')
    .catch(() => null);
  return answer?.currentWindowType === FLOOR_PLAN;
}

/** Archicad cuts elements only for the floor plan in front, so another window makes way for it meanwhile. */
export async function withFloorPlanWindow<Result>(
  client: PlanCommandClient,
  storyIndex: number,
  warnings: string[],
  task: () => Promise<Result>,
): Promise<Result> {
  let before = '';
  await ignoreFailure(async () => {
    before = textOr((await client.tapir('GetCurrentWindowType')).currentWindowType, '');
  });
  if (before === '' || before === FLOOR_PLAN) return task();
  let hasChanged = false;
  await ignoreFailure(
    async () => {
      await client.tapir('ChangeWindow', { windowType: FLOOR_PLAN, storyIndex });
      hasChanged = true;
    },
    (message) =>
      warnings.push(
        `Could not open the floor plan in Archicad (${message}); the ${before} window stays in front.`,
      ),
  );
  try {
    return await task();
  } finally {
    // With a client of its own: the window comes back also after the reading was cancelled.
    const { tapir } = planCommandClient(client.port);
    if (hasChanged) await tapir('ChangeWindow', { windowType: before }).catch(() => {});
  }
}
