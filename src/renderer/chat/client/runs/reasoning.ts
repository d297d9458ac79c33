import type { AgentRun, ReasoningStep, RunStep } from '../runTypes';
import { collapsed } from './narration';
import { agentOf, appendStep, positionOfLiveReasoning, removeStep, replaceStep } from './stepList';

/** Adds streamed reasoning to the agent's live step, or begins one. Each agent has at most one live step. */
export function addReasoningDelta(run: AgentRun, agent: string, delta: string, seq?: number): AgentRun {
  const live = liveReasoning(run.steps, agent);
  if (live) return withSteps(run, replaceStep(run.steps, live.at, extended(live.step, delta)));
  const count = run.steps.length;
  const id = `r-live-${agent || 'main'}-${seq ?? count}-${count}`;
  return withSteps(run, appendStep(run.steps, reasoningStep(id, agent, delta, true, seq)));
}

/** Adds a complete piece of reasoning, which often repeats what was streamed before. */
export function completeReasoning(run: AgentRun, agent: string, text: string, seq?: number): AgentRun {
  if (!text.trim()) return run;
  const shown = isShown(run.steps, agent, text);
  const live = liveReasoning(run.steps, agent);
  if (live) {
    const step = { ...live.step, text: shown ? live.step.text : text, seq: seq ?? live.step.seq };
    return close(run, live.at, step);
  }
  if (shown) return run;
  const id = `r-${seq ?? run.steps.length}-${text.length}`;
  return withSteps(run, appendStep(run.steps, reasoningStep(id, agent, text, false, seq)));
}

export function finishReasoning(run: AgentRun, agent: string): AgentRun {
  const live = liveReasoning(run.steps, agent);
  return live ? close(run, live.at, live.step) : run;
}

export function liveReasoning(
  steps: readonly RunStep[],
  agent: string,
): { readonly at: number; readonly step: ReasoningStep } | null {
  const at = positionOfLiveReasoning(steps, agent);
  const step = steps[at];
  return step?.type === 'reasoning' ? { at, step } : null;
}

function close(run: AgentRun, at: number, step: ReasoningStep): AgentRun {
  return withSteps(
    run,
    step.text.trim() ? replaceStep(run.steps, at, { ...step, streaming: false }) : removeStep(run.steps, at),
  );
}

function withSteps(run: AgentRun, steps: readonly RunStep[]): AgentRun {
  return { ...run, steps, reasoning_draft: liveReasoning(steps, '')?.step.text ?? '' };
}

function reasoningStep(
  id: string,
  agent: string,
  text: string,
  streaming: boolean,
  seq: number | undefined,
): ReasoningStep {
  return { type: 'reasoning', id, text, streaming, seq, ...(agent && { subagent_id: agent }) };
}

function extended(step: ReasoningStep, delta: string): ReasoningStep {
  return { ...step, text: step.text + delta };
}

const collapsedTexts = new WeakMap<ReasoningStep, string>();

function collapsedText(step: ReasoningStep): string {
  let text = collapsedTexts.get(step);
  if (text === undefined) {
    text = collapsed(step.text);
    collapsedTexts.set(step, text);
  }
  return text;
}

/** Whether a text repeats one reasoning step of the agent, or all of them together. */
function isShown(steps: readonly RunStep[], agent: string, text: string): boolean {
  const wanted = collapsed(text);
  const texts: string[] = [];
  let length = 0;
  for (const step of steps) {
    if (step.type !== 'reasoning' || agentOf(step) !== agent) continue;
    // A long run has thousands of steps, and most can be ruled out by their length.
    if (length > wanted.length && step.text.length < wanted.length) continue;
    const shown = collapsedText(step);
    if (shown === wanted) return true;
    if (shown) texts.push(shown);
    length += shown.length;
  }
  if (texts.length < 2 || length > wanted.length) return false;
  return texts.join(' ') === wanted || texts.join('') === wanted;
}
