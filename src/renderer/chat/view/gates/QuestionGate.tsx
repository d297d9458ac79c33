import { type KeyboardEvent, useId, useRef } from 'react';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import type { QuestionStep } from '../../client/runTypes';
import { AnswerWindow } from './AnswerWindow';
import type { GateProps } from './GateCard';
import { GateActions, GateFrame } from './GateFrame';
import { GivenAnswer } from './GivenAnswer';
import { QuestionField } from './QuestionField';
import {
  type AnswerDraft,
  collectAnswers,
  EMPTY_ANSWER,
  givenAnswers,
  isMultiSelect,
  type QuestionAnswers,
  questionsOf,
  unsentText,
} from './questions';
import { describeWindow, windowOf } from './timeLeft';
import { useGateFocus } from './useGateFocus';
import { useTypedAnswers } from './useTypedAnswers';
import { visibleText } from './visibleText';

export interface QuestionGateProps extends GateProps<QuestionStep> {
  readonly onAnswer: (answers: QuestionAnswers) => void;
  readonly onHold?: () => void;
  /**
   * Called with an unfinished answer when the agent no longer waits for it: the user has answered in another
   * window, or the run was stopped.
   */
  readonly onUnsent?: (text: string) => void;
}

export function QuestionGate({ step, ended, onAnswer, onHold, onUnsent }: QuestionGateProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  const id = useId();
  const questions = questionsOf(step);
  const given = givenAnswers(step);
  const answered = given.length > 0 && !step.timedOut;
  const waiting = !answered && !step.timedOut && !ended;
  const [drafts, setDrafts] = useTypedAnswers(step.id, waiting, (typed) => {
    const text = unsentText(questions, typed, given);
    if (text !== '') onUnsent?.(text);
  });
  useGateFocus(field, waiting);

  const single = questions.length === 1;
  const withDraft = (index: number, draft: AnswerDraft) =>
    questions.map((_, at) => (at === index ? draft : (drafts[at] ?? EMPTY_ANSWER)));
  const write = (filled: readonly AnswerDraft[]) => {
    setDrafts(filled);
    // Stops the timer, or the user would lose the answer when the time runs out.
    if (!step.held) onHold?.();
  };
  const submit = (filled: readonly AnswerDraft[] = drafts) => {
    const answers = collectAnswers(questions, filled);
    if (!answers || !waiting) return;
    // An option replaces what the user has typed before.
    setDrafts(filled);
    onAnswer(answers);
  };
  const hold =
    onHold &&
    (() => {
      onHold();
      // The button disappears, and a user who stops the timer wants to answer.
      field.current?.focus();
    });
  const submitOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (single) submit();
  };

  const send = (
    <GlassButton
      size="sm"
      variant="primary"
      disabled={!collectAnswers(questions, drafts)}
      onClick={() => submit()}
    >
      Send
    </GlassButton>
  );
  return (
    <GateFrame
      heading="Questions from the agent"
      status={
        waiting ? <AnswerWindow step={step} onHold={hold} /> : !answered && !step.timedOut && 'Not answered'
      }
      done={!waiting}
    >
      <ol className="mt-2 flex flex-col gap-4">
        {questions.map((question, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the order never changes, and texts may repeat.
          <li key={index}>
            <p
              id={`${id}-${index}`}
              {...contentLanguage}
              className="selectable whitespace-pre-wrap text-ink text-md [overflow-wrap:anywhere]"
            >
              {!single && <span className="text-ink-3 tabular-nums">{index + 1}. </span>}
              {visibleText(question.question)}
            </p>
            {answered && <GivenAnswer answer={given[index]} selections={step.selections?.[index]} />}
            {waiting && (
              <QuestionField
                question={question}
                questionId={`${id}-${index}`}
                label={single ? 'Your answer' : `Answer ${index + 1}`}
                draft={drafts[index] ?? EMPTY_ANSWER}
                fieldRef={index === 0 ? field : undefined}
                onChange={(draft) => write(withDraft(index, draft))}
                onPick={(option) => {
                  const filled = withDraft(index, { text: option, chosen: [] });
                  if (single && !isMultiSelect(question)) submit(filled);
                  else write(filled);
                }}
                onKeyDown={submitOnEnter}
              >
                {single && send}
              </QuestionField>
            )}
          </li>
        ))}
      </ol>
      {waiting && !single && <GateActions>{send}</GateActions>}
      {step.timedOut && (
        <p className="mt-2 text-ink-3">
          No answer within {describeWindow(windowOf(step.windowMs))}, so Dolva continued on its own.
        </p>
      )}
    </GateFrame>
  );
}
