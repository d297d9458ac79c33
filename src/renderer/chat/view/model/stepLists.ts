import type { RunStep } from '../../client/runTypes';

/**
 * Returns a function that caches what `derive` returns for a list of steps. Lists are never modified, so the
 * result can't become stale, and it is freed together with its list.
 */
export function perStepList<Answer>(derive: (steps: readonly RunStep[]) => Answer) {
  const answers = new WeakMap<readonly RunStep[], { readonly answer: Answer }>();
  return (steps: readonly RunStep[]): Answer => {
    const known = answers.get(steps);
    if (known) return known.answer;
    const answer = derive(steps);
    answers.set(steps, { answer });
    return answer;
  };
}

/** Returns the steps of the main agent in order. */
export const mainSteps = perStepList((steps) =>
  steps.some((step) => step.subagent_id) ? steps.filter((step) => !step.subagent_id) : steps,
);

const stepsBySubagent = perStepList((steps) => {
  const lists = new Map<string, RunStep[]>();
  for (const step of steps) {
    if (!step.subagent_id || step.type === 'reasoning' || step.type === 'subagent') continue;
    const list = lists.get(step.subagent_id);
    if (list) list.push(step);
    else lists.set(step.subagent_id, [step]);
  }
  return lists as ReadonlyMap<string, readonly RunStep[]>;
});

/**
 * Whether earlier steps are missing without which a run can't be understood: nothing of the main agent is
 * loaded, or an agent has steps but no card.
 */
export const lacksBeginning = perStepList((steps) => {
  if (!mainSteps(steps).some((step) => step.type !== 'reasoning')) return true;
  const agents = new Set(steps.flatMap((step) => (step.type === 'subagent' ? step.id : [])));
  return steps.some(({ subagent_id }) => subagent_id && !agents.has(subagent_id));
});

const NO_STEPS: readonly RunStep[] = [];

/** Returns the steps of a subagent without its reasoning. */
export function subagentSteps(steps: readonly RunStep[], subagentId: string): readonly RunStep[] {
  return stepsBySubagent(steps).get(subagentId) ?? NO_STEPS;
}
