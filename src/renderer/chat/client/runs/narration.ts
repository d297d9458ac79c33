import { collapsed, stripNarrationPrefix } from '../runs';
import type { AgentRun } from '../runTypes';
import { appendStep } from './stepList';

/** Adds a finished piece of answer text, unless it already stands last. */
export function addNarration(run: AgentRun, text: string, seq?: number): AgentRun {
  const last = run.steps.at(-1);
  if (last?.type === 'narration' && collapsed(last.text) === collapsed(text)) return run;
  const id = seq === undefined ? `narr-live-${run.steps.length}-${text.trim().length}` : `narr-${seq}`;
  return { ...run, steps: appendStep(run.steps, { type: 'narration', id, seq, text }) };
}

/** The agent goes on to a tool: what it said until now stands above the tool's step. */
export function draftToNarration(run: AgentRun, seq?: number): AgentRun {
  if (!run.message_draft) return run;
  const last = run.steps.at(-1);
  const { rest, matched } = stripNarrationPrefix(
    run.message_draft,
    last?.type === 'narration' ? last.text : '',
  );
  const text = matched ? rest : run.message_draft;
  const told = text.trim() ? addNarration(run, text, seq) : run;
  return { ...told, message_draft: '' };
}

/** What remains of the streamed draft once a piece of it has become narration. */
export function draftAfterSegment(draft: string, segment: string): string {
  const { rest, matched } = stripNarrationPrefix(draft, segment);
  if (matched) return rest;
  return collapsed(segment).startsWith(collapsed(draft)) ? '' : draft;
}
