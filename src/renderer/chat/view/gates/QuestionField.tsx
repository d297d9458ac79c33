import { type KeyboardEvent, type ReactNode, type Ref, useId } from 'react';
import type { AgentQuestion } from '../../../../shared/protocol/frames';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { type AnswerDraft, isMultiSelect } from './questions';
import { visibleText } from './visibleText';

const OPTION =
  'flex w-full items-baseline gap-2.5 rounded-md border border-line-strong px-3 py-1.5 text-start text-ink hover:bg-hover active:bg-pressed [overflow-wrap:anywhere]';

export interface QuestionFieldProps {
  readonly question: AgentQuestion;
  /** Id of the element that shows the question, which screen readers read out with the text field. */
  readonly questionId: string;
  readonly label: string;
  readonly draft: AnswerDraft;
  readonly fieldRef?: Ref<HTMLTextAreaElement>;
  readonly onChange: (draft: AnswerDraft) => void;
  /** Called when the user picks an option of a question that accepts only one. */
  readonly onPick: (option: string) => void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
  /** Shown beside the text field. */
  readonly children?: ReactNode;
}

/** The options of a question, and a text field for the user's own answer. */
export function QuestionField(props: QuestionFieldProps) {
  const { question, questionId, label, draft, fieldRef, onChange, onKeyDown, children } = props;
  const options = question.options ?? [];
  const multi = isMultiSelect(question);
  const optionsId = useId();
  return (
    <div className="mt-2 flex flex-col gap-1.5">
      {multi ? (
        <Choices {...props} optionsId={optionsId} />
      ) : (
        <div id={optionsId} className="contents">
          {options.map((option) => (
            <Option key={option} {...props} option={option} />
          ))}
        </div>
      )}
      <div className="mt-0.5 flex items-end gap-2">
        <textarea
          ref={fieldRef}
          rows={1}
          aria-label={label}
          aria-describedby={`${questionId} ${optionsId}`}
          placeholder={placeholderOf(multi, options.length > 0)}
          value={draft.text}
          className="field field-sizing-content max-h-21 min-h-8 min-w-0 flex-1 resize-none px-3 py-1.25 text-base"
          onChange={(event) => onChange({ ...draft, text: event.target.value })}
          onKeyDown={onKeyDown}
        />
        {children}
      </div>
    </div>
  );
}

function placeholderOf(multi: boolean, hasOptions: boolean): string {
  if (multi) return 'Add your own answer…';
  return hasOptions ? 'Or type your own answer…' : 'Type your answer…';
}

function Option({ option, draft, onPick }: QuestionFieldProps & { readonly option: string }) {
  const chosen = draft.text === option;
  return (
    <button
      type="button"
      {...contentLanguage}
      aria-pressed={chosen}
      className={cn(OPTION, chosen && 'border-accent bg-accent-soft')}
      onClick={() => onPick(option)}
    >
      {visibleText(option)}
    </button>
  );
}

function Choices({
  question,
  draft,
  optionsId,
  onChange,
}: QuestionFieldProps & { readonly optionsId: string }) {
  const id = useId();
  const toggle = (option: string) =>
    onChange({
      ...draft,
      chosen: draft.chosen.includes(option)
        ? draft.chosen.filter((other) => other !== option)
        : [...draft.chosen, option],
    });
  return (
    <fieldset aria-label={question.question} className="flex flex-col gap-1.5">
      <p id={id} className="text-ink-3 text-sm">
        Select all that apply
      </p>
      <div id={optionsId} className="contents">
        {question.options?.map((option) => {
          const chosen = draft.chosen.includes(option);
          return (
            <label
              key={option}
              {...contentLanguage}
              className={cn(OPTION, chosen && 'border-accent bg-accent-soft')}
            >
              <input
                type="checkbox"
                checked={chosen}
                aria-describedby={id}
                className="relative top-0.5 accent-accent"
                onChange={() => toggle(option)}
              />
              {visibleText(option)}
            </label>
          );
        })}
      </div>
    </fieldset>
  );
}
