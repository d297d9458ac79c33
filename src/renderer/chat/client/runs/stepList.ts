import type { RunStep } from '../runTypes';

/**
 * Finds the steps of a list quickly. A run has thousands of steps and changes with every piece of streamed
 * text, so each new list inherits the index of the previous one.
 */
interface StepIndex {
  /**
   * Position of each step by type and id. Lists that were derived from each other share this map, so a
   * position is only valid if the step at that position matches.
   */
  readonly positions: Map<string, number>;
  /** Position of each agent's live reasoning in this list. */
  readonly live: ReadonlyMap<string, number>;
}

export type StepType = RunStep['type'];
export type StepOf<Type extends StepType> = Extract<RunStep, { readonly type: Type }>;
type Steps = readonly RunStep[];

const indexes = new WeakMap<Steps, StepIndex>();

/** Returns the id of the agent that a step or a frame belongs to, which is empty for the main agent. */
export function agentOf(part: { readonly subagent_id?: string }): string {
  return part.subagent_id ?? '';
}

export function positionOf(steps: Steps, type: StepType, id: string): number {
  const at = indexOf(steps).positions.get(keyOf({ type, id }));
  if (at === undefined) return -1;
  const step = steps[at];
  if (step?.type === type && step.id === id) return at;
  return steps.findIndex((other) => other.type === type && other.id === id);
}

export function findStep<Type extends StepType>(
  steps: Steps,
  type: Type,
  id: string,
): StepOf<Type> | undefined {
  // The step at this position has this type.
  return steps[positionOf(steps, type, id)] as StepOf<Type> | undefined;
}

/** Returns the position of an agent's live reasoning, or -1. */
export function positionOfLiveReasoning(steps: Steps, agent: string): number {
  return indexOf(steps).live.get(agent) ?? -1;
}

export function appendStep(steps: Steps, step: RunStep): Steps {
  const { positions, live } = indexOf(steps);
  const next = [...steps, step];
  if (positionOf(steps, step.type, step.id) < 0) positions.set(keyOf(step), steps.length);
  indexes.set(next, { positions, live: withLive(live, undefined, step, steps.length) });
  return next;
}

export function replaceStep(steps: Steps, at: number, step: RunStep): Steps {
  const { positions, live } = indexOf(steps);
  const old = steps[at];
  // `with` takes three times as long, and this is called for every piece of streamed text.
  const next = steps.slice();
  next[at] = step;
  if (old && keyOf(old) === keyOf(step))
    indexes.set(next, { positions, live: withLive(live, old, step, at) });
  return next;
}

/** Replaces the step with the same type and id, or adds the step at the end. */
export function putStep(steps: Steps, step: RunStep): Steps {
  const at = positionOf(steps, step.type, step.id);
  return at < 0 ? appendStep(steps, step) : replaceStep(steps, at, step);
}

export function updateStep<Type extends StepType>(
  steps: Steps,
  type: Type,
  id: string,
  change: (step: StepOf<Type>) => StepOf<Type>,
): Steps {
  const step = findStep(steps, type, id);
  return step ? replaceStep(steps, positionOf(steps, type, id), change(step)) : steps;
}

export function moveStepToEnd<Type extends StepType>(
  steps: Steps,
  type: Type,
  id: string,
  change: (step: StepOf<Type>) => StepOf<Type>,
): Steps {
  const step = findStep(steps, type, id);
  if (!step) return steps;
  return appendStep(removeStep(steps, positionOf(steps, type, id)), change(step));
}

export function removeStep(steps: Steps, at: number): Steps {
  const next = steps.toSpliced(at, 1);
  // Removing the last step doesn't change the positions of the others.
  const index = at === steps.length - 1 ? indexes.get(steps) : undefined;
  if (index) indexes.set(next, { ...index, live: withLive(index.live, steps[at], undefined, at) });
  return next;
}

function keyOf(step: { readonly type: StepType; readonly id: string }): string {
  return `${step.type} ${step.id}`;
}

function isLive(step: RunStep | undefined): step is StepOf<'reasoning'> {
  return step?.type === 'reasoning' && step.streaming;
}

function indexOf(steps: Steps): StepIndex {
  const known = indexes.get(steps);
  if (known) return known;
  const positions = new Map<string, number>();
  const live = new Map<string, number>();
  steps.forEach((step, at) => {
    if (!positions.has(keyOf(step))) positions.set(keyOf(step), at);
    if (isLive(step)) live.set(agentOf(step), at);
  });
  const index = { positions, live };
  indexes.set(steps, index);
  return index;
}

function withLive(
  live: StepIndex['live'],
  old: RunStep | undefined,
  step: RunStep | undefined,
  at: number,
): StepIndex['live'] {
  const before = isLive(old) ? agentOf(old) : null;
  const after = isLive(step) ? agentOf(step) : null;
  if (before === after) return live;
  const next = new Map(live);
  if (before !== null) next.delete(before);
  if (after !== null) next.set(after, at);
  return next;
}
