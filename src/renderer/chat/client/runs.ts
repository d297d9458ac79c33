import { ACTIVE_RUN_STATUSES, FINISHED_RUN_STATUSES, type RunStatus } from '../../../shared/protocol/rest';
import { PERMISSION_KINDS } from '../../../shared/records/tools';
import type { AgentRun, RunStep } from './runTypes';
import type { ChatSession } from './sessionTypes';

export function isActiveRunStatus(status: RunStatus): boolean {
  return (ACTIVE_RUN_STATUSES as readonly string[]).includes(status);
}

export function isFinishedRunStatus(status: RunStatus): boolean {
  return (FINISHED_RUN_STATUSES as readonly string[]).includes(status);
}

const CUT_OFF_CODES: readonly string[] = ['connection_lost', 'bridge_disconnected', 'resume_failed'];

/** Whether the run failed because its connection was lost. Such a run can be continued. */
export function isCutOffRun(run: AgentRun): boolean {
  return run.status === 'failed' && CUT_OFF_CODES.includes(run.error?.code ?? '');
}

/** Returns the id of the interrupted run that the chat offers to continue, or null. */
export function cutOffRunId(
  session: Pick<ChatSession, 'runs' | 'runOrder' | 'cutOffClosedRun'>,
): string | null {
  const runs = session.runOrder.flatMap((id) => session.runs[id] ?? []);
  const last = runs.at(-1);
  if (!last || !isCutOffRun(last) || last.id === session.cutOffClosedRun) return null;
  return runs.some((run) => isActiveRunStatus(run.status)) ? null : last.id;
}

const OS_PERMISSION_KINDS: readonly string[] = PERMISSION_KINDS.map((kind) => `os_permission_${kind}`);

export function isOsPermissionKind(kind: string): boolean {
  return OS_PERMISSION_KINDS.includes(kind);
}

/** Whether an approval always needs the user, whatever the approval mode. */
export function isAlwaysAskKind(kind: string): boolean {
  return kind === 'subagents' || isOsPermissionKind(kind);
}

/** Collapses white space, so that texts of the agent can be compared. */
export function collapsed(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** Removes `prefix` from the beginning of a text, even if their white space differs. */
export function stripNarrationPrefix(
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
