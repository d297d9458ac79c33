import type { AgentQuestion } from '../../../../shared/protocol/frames';
import type { QuestionStep } from '../../client/runTypes';

/** What the person has put into one question of a card so far. */
export interface AnswerDraft {
  readonly text: string;
  /** Options of a multi-select question. */
  readonly chosen: readonly string[];
}

export const EMPTY_ANSWER: AnswerDraft = { text: '', chosen: [] };

export interface QuestionAnswers {
  readonly answers: readonly string[];
  /** Only with a multi-select question on the card; null for the others. */
  readonly selections?: readonly (readonly string[] | null)[];
}

const UNCLEAR = 'The question did not arrive. Ask Dolva to repeat it.';

export function questionsOf(step: QuestionStep): readonly AgentQuestion[] {
  const asked =
    step.questions.length > 0 ? step.questions : [{ question: step.question, options: step.options }];
  // An option means nothing without its question.
  return asked.map((one) => (one.question.trim() === '' ? { question: UNCLEAR, options: null } : one));
}

export function isMultiSelect(question: AgentQuestion): boolean {
  return question.multi_select === true && (question.options?.length ?? 0) > 0;
}

/** The answers on record, one for each question; empty while there are none. */
export function givenAnswers(step: QuestionStep): readonly string[] {
  if (step.answers && step.answers.length > 0) return step.answers;
  return step.answer ? [step.answer] : [];
}

function answerValues(question: AgentQuestion, draft: AnswerDraft): readonly string[] {
  const typed = draft.text.trim();
  const own = typed ? [typed] : [];
  if (!isMultiSelect(question)) return own;
  return [...(question.options ?? []).filter((option) => draft.chosen.includes(option)), ...own];
}

/** What goes to the agent, or null while a question has no answer. */
export function collectAnswers(
  questions: readonly AgentQuestion[],
  drafts: readonly AnswerDraft[],
): QuestionAnswers | null {
  const values = questions.map((question, index) => answerValues(question, drafts[index] ?? EMPTY_ANSWER));
  if (values.some((list) => list.length === 0)) return null;
  const answers = values.map((list) => list.join(', '));
  if (!questions.some(isMultiSelect)) return { answers };
  return {
    answers,
    selections: questions.map((question, index) =>
      isMultiSelect(question) ? (values[index] ?? null) : null,
    ),
  };
}
