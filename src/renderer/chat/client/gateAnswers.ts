import { isRecord } from '../../../shared/isRecord';
import type { ClientFrame } from '../../../shared/protocol/frames';
import { answerQuestionStep, isOpenGate, resolveGate } from './runs/gates';
import type { AgentRun, GateStep } from './runTypes';

/**
 * The user's answers where the agent waits for them, kept in the page's storage. The service doesn't tell which
 * requests were approved, nor other windows of a question before it was asked: after a reload, and in the
 * windows beside this one, nobody is to be asked again.
 */
export const ANSWERS_KEY = 'dolva.question-answers';

/** Texts for a question. For the others whether the user agreed, or `auto` where the approval mode did. */
type Answer = readonly string[] | boolean | 'auto';

/** The storage is small, and full it would take nothing new. */
const MOST = 5_000;

export function rememberAnswer(runId: string, callId: string, answer: Answer): void {
  if (Array.isArray(answer) && answer.length === 0) return;
  try {
    const latest = Object.entries(stored()).slice(1 - MOST);
    const answers = { ...Object.fromEntries(latest), [`${runId}:${callId}`]: answer };
    localStorage.setItem(ANSWERS_KEY, JSON.stringify(answers));
  } catch {
    // The service has the answer as well.
  }
}

export function restoreAnswers(run: AgentRun): AgentRun {
  const open = run.steps.filter(isOpenGate);
  if (open.length === 0) return run;
  const known = stored();
  return open.reduce((next, step) => withAnswer(next, step, known[`${run.id}:${step.id}`]), run);
}

function withAnswer(run: AgentRun, { type, id }: GateStep, answer: unknown): AgentRun {
  if (type === 'question') return Array.isArray(answer) ? answerQuestionStep(run, id, answer) : run;
  if (typeof answer !== 'boolean' && answer !== 'auto') return run;
  return resolveGate(run, type, id, answer !== false, answer === 'auto');
}

/** The frame that tells the service of an answer; null for an open gate, and for one that the core asks for. */
export function answerFrame(step: GateStep): ClientFrame | null {
  const call_id = step.id;
  switch (step.type) {
    case 'approval':
      if (step.source === 'local' || step.resolved === undefined) return null;
      return { type: 'approval.response', call_id, approved: step.resolved };
    case 'safety_check':
      if (step.resolved === undefined) return null;
      return { type: 'computer.safety_check_response', call_id, approved: step.resolved };
    case 'question': {
      const { answers, selections } = step;
      if (!answers) return null;
      return {
        type: 'user.answer',
        call_id,
        answer: answers[0] ?? '',
        answers,
        ...(selections && { selections }),
      };
    }
  }
}

function stored(): Readonly<Record<string, unknown>> {
  try {
    const known: unknown = JSON.parse(localStorage.getItem(ANSWERS_KEY) ?? '{}');
    return isRecord(known) ? known : {};
  } catch {
    return {};
  }
}
