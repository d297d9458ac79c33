import { collapsed, stripNarrationPrefix } from '../runs';
import type { AgentRun } from '../runTypes';
import { appendStep } from './stepList';

/** Adds a finished piece of the answer as narration, unless the last step has the same text. */
export function addNarration(run: AgentRun, text: string, seq?: number): AgentRun {
  const last = run.steps.at(-1);
  if (last?.type === 'narration' && collapsed(last.text) === collapsed(text)) return run;
  const id = seq === undefined ? `narr-live-${run.steps.length}-${text.trim().length}` : `narr-${seq}`;
  return { ...run, steps: appendStep(run.steps, { type: 'narration', id, seq, text }) };
}

/**
 * Turns the streamed draft into narration, because the agent continues with a tool whose step comes below the
 * text.
 */
export function draftToNarration(run: AgentRun, seq?: number): AgentRun {
  if (!run.message_draft) return run;
  const last = run.steps.at(-1);
  const { rest, matched } = stripNarrationPrefix(
    run.message_draft,
    last?.type === 'narration' ? last.text : '',
  );
  const text = matched ? rest : run.message_draft;
  const narrated = text.trim() ? addNarration(run, text, seq) : run;
  return { ...narrated, message_draft: '' };
}

/** Returns what is left of the streamed draft after a piece of it has become narration. */
export function draftAfterSegment(draft: string, segment: string): string {
  const { rest, matched } = stripNarrationPrefix(draft, segment);
  if (matched) return rest;
  return collapsed(segment).startsWith(collapsed(draft)) ? '' : draft;
}
