import type { AgentQuestion } from '../../../../shared/protocol/frames';
import type { QuestionStep } from '../../client/runTypes';

/** The user's unfinished answer to a question. */
export interface AnswerDraft {
  readonly text: string;
  /** Selected options of a multi-select question. */
  readonly chosen: readonly string[];
}

export const EMPTY_ANSWER: AnswerDraft = { text: '', chosen: [] };

export interface QuestionAnswers {
  readonly answers: readonly string[];
  /**
   * Selected options for each question, null for those that aren't multi-select. Missing if no question is.
   */
  readonly selections?: readonly (readonly string[] | null)[];
}

const UNCLEAR = 'The question is missing. Ask Dolva to repeat it.';

export function questionsOf(step: QuestionStep): readonly AgentQuestion[] {
  const asked =
    step.questions.length > 0 ? step.questions : [{ question: step.question, options: step.options }];
  // Without the question, its options have no meaning.
  return asked.map((entry) => (entry.question.trim() === '' ? { question: UNCLEAR, options: null } : entry));
}

export function isMultiSelect(question: AgentQuestion): boolean {
  return question.multi_select === true && (question.options?.length ?? 0) > 0;
}

/** Returns the given answers, one for each question, or an empty list. */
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

/** Returns the answers for the agent, or null if a question has none yet. */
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

/** Returns what the user has typed as answers but not sent, if the agent no longer waits for it. */
export function unsentText(
  questions: readonly AgentQuestion[],
  drafts: readonly AnswerDraft[],
  given: readonly string[],
): string {
  return drafts
    .map(({ text }) => text)
    .filter((text, index) => {
      const typed = text.trim();
      const isOption = questions[index]?.options?.includes(typed);
      return typed !== '' && !isOption && !given.some((answer) => answer.includes(typed));
    })
    .join('\n\n');
}
