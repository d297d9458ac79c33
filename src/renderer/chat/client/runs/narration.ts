import type { AgentRun, RunStep } from '../runTypes';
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

/** Collapses white space, so that texts of the agent can be compared. */
export function collapsed(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** Removes `prefix` from the beginning of a text, even if their white space differs. */
function stripNarrationPrefix(
  text: string,
  prefix: string,
): { readonly rest: string; readonly matched: boolean } {
  const whole = text.trim();
  const start = prefix.trim();
  if (!whole || !start) return { rest: whole, matched: false };
  if (whole.startsWith(start)) return { rest: whole.slice(start.length).trim(), matched: true };
  const shown = collapsed(start);
  if (!collapsed(whole).startsWith(shown)) return { rest: whole, matched: false };
  return { rest: whole.slice(lengthOfCollapsed(whole, shown.length)).trim(), matched: true };
}

/** Returns the length of the beginning of a trimmed text that has `wanted` characters when collapsed. */
function lengthOfCollapsed(text: string, wanted: number): number {
  let counted = 0;
  let inSpace = false;
  for (let at = 0; at < text.length; at++) {
    const space = /\s/.test(text.charAt(at));
    if (!(space && inSpace)) counted++;
    inSpace = space;
    if (counted === wanted) return at + 1;
  }
  return text.length;
}

/** Matches the end of a sentence or line. */
const SENTENCE_END = /[\p{P}\n]\s*$/u;

/** Returns the part of an answer that the narration above it doesn't contain. */
export function answerAfterNarration(message: string, steps: readonly RunStep[]): string {
  let answer = message.trim();
  for (const step of steps) {
    if (step.type !== 'narration' || !step.text.trim()) continue;
    const { rest, matched } = stripNarrationPrefix(answer, step.text);
    const repeated = answer.slice(0, answer.length - rest.length);
    // An answer such as "No doors are missing" may begin by chance with the word that was said before.
    if (!matched || (rest !== '' && !SENTENCE_END.test(repeated))) break;
    answer = rest;
  }
  return answer;
}
