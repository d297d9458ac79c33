import { type PlanDocument, WORKSHEET_STORY } from '../../../shared/cad/plan';
import { buildSnapIndex, type SnapIndex } from './SnapIndex';

type Plan = Pick<PlanDocument, 'source' | 'elements'>;

const indexes = new WeakMap<Plan, Map<number, SnapIndex>>();
const scheduled = new WeakMap<Plan, Set<number>>();

interface LastIndex {
  readonly index: SnapIndex;
  readonly isOfEmptyPlan: boolean;
}

/** Last index for each project and story, ordered from oldest to newest. */
const lastIndexes = new Map<string, LastIndex>();
/** Maximum number of cached indexes, more than the stories on which users draw at the same time. */
const MAX_CACHED = 16;

/**
 * Returns the snap index of a story. After a change in the plan, it returns the previous index until the
 * browser is idle and has built a new one, and then calls `onReady`. `force` builds the new index
 * immediately.
 */
export function snapIndexFor(plan: Plan, story: number, onReady?: () => void, force = false): SnapIndex {
  const cached = indexes.get(plan)?.get(story);
  if (cached) return cached;
  // All worksheets have the same story index, so the last snap index may belong to a different worksheet.
  const last = story === WORKSHEET_STORY ? undefined : lastIndexes.get(keyOf(plan, story));
  if (force || !last || last.isOfEmptyPlan) return build(plan, story);

  const waiting = scheduled.get(plan) ?? new Set();
  scheduled.set(plan, waiting);
  if (!waiting.has(story)) {
    waiting.add(story);
    whenIdle(() => {
      if (!indexes.get(plan)?.has(story)) build(plan, story);
      onReady?.();
    });
  }
  return last.index;
}

const keyOf = ({ source }: Plan, story: number) => `${story} ${source}`;

function build(plan: Plan, story: number): SnapIndex {
  const index = buildSnapIndex(plan, story);
  const ofPlan = indexes.get(plan) ?? new Map();
  indexes.set(plan, ofPlan.set(story, index));

  const key = keyOf(plan, story);
  lastIndexes.delete(key);
  lastIndexes.set(key, { index, isOfEmptyPlan: plan.elements.length === 0 });
  const [oldest] = lastIndexes.keys();
  if (lastIndexes.size > MAX_CACHED && oldest !== undefined) lastIndexes.delete(oldest);
  return index;
}

function whenIdle(work: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(work, { timeout: 300 });
  else setTimeout(work, 30);
}
