import { textOr } from '../../../shared/read';
import { ignoreFailure, type PlanCommandClient, planCommandClient } from './client';

const FLOOR_PLAN = 'FloorPlan';

export async function floorPlanInFront(port: number): Promise<boolean> {
  const answer = await planCommandClient(port)
    .tapir('GetCurrentWindowType')
    .catch(() => null);
  return answer?.currentWindowType === FLOOR_PLAN;
}

/** Activates the floor plan while the task runs, because Archicad only cuts elements in the active window. */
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
    // This client has no signal, so that the window is also restored after the read was cancelled.
    const { tapir } = planCommandClient(client.port);
    if (hasChanged) await tapir('ChangeWindow', { windowType: before }).catch(() => {});
  }
}
