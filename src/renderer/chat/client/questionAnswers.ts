import { answerQuestionStep } from './runs/gates';
import type { AgentRun } from './runTypes';

/**
 * The user's answers to the agent's questions, kept in the page: after a reload they are shown even before
 * the service has told of them.
 */
const KEY = 'dolva.question-answers';

type Answers = Readonly<Record<string, readonly string[]>>;

export function rememberQuestionAnswers(runId: string, callId: string, answers: readonly string[]): void {
  if (answers.length === 0) return;
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...stored(), [`${runId}:${callId}`]: answers }));
  } catch {
    // The service has the answer as well.
  }
}

export function restoreQuestionAnswers(run: AgentRun): AgentRun {
  const open = run.steps.filter((step) => step.type === 'question' && !step.answers && !step.timedOut);
  if (open.length === 0) return run;
  const known = stored();
  return open.reduce((next, { id }) => {
    const answers = known[`${run.id}:${id}`];
    return Array.isArray(answers) ? answerQuestionStep(next, id, answers) : next;
  }, run);
}

function stored(): Answers {
  try {
    return (JSON.parse(localStorage.getItem(KEY) ?? '{}') as Answers | null) ?? {};
  } catch {
    return {};
  }
}
