import { type ReactNode, useId, useState } from 'react';
import { GlassInput, GlassTextarea } from '../../../../kit/controls/Field';
import { numberIn, readTyped } from '../../../../kit/text/typedNumber';
import { useFocusOnShow } from '../../../../kit/useFocusOnShow';
import { selectAll } from '../../../kit/useTypedText';

/**
 * The components in this file are rows of a grid with two columns: a label and its field. Typed text takes
 * effect immediately.
 */

const LOOK = 'h-[22px] rounded-[5px] px-1.5 text-sm';

interface TextRowProps {
  readonly label: string;
  readonly value: string;
  /** If greater than 1, Enter inserts a line break. */
  readonly lines?: number;
  /** Whether the field receives the focus when it appears. */
  readonly isFirst?: boolean;
  onType(text: string): void;
}

export function TextRow({ label, value, lines = 1, isFirst = false, onType }: TextRowProps) {
  const id = useId();
  const first = useFocusOnShow(!isFirst);
  const field = {
    id,
    value,
    autoComplete: 'off',
    onChange: ({ target }: { readonly target: { readonly value: string } }) => onType(target.value),
  };
  return (
    <>
      <label htmlFor={id} className={lines > 1 ? 'self-start pt-1' : undefined}>
        {label}
      </label>
      {lines > 1 ? (
        <GlassTextarea
          {...field}
          rows={lines}
          className="min-h-0 resize-none rounded-[5px] px-1.5 py-1 text-sm"
        />
      ) : (
        <GlassInput
          {...field}
          ref={first}
          spellCheck={false}
          className={LOOK}
          onFocus={isFirst ? selectAll : undefined}
        />
      )}
    </>
  );
}

export const FormGrid = ({ children }: { readonly children: ReactNode }) => (
  <div className="grid grid-cols-[84px_1fr] items-center gap-x-3 gap-y-1.5">{children}</div>
);

/** Row for fields with an accessible name of their own. */
export function FieldRow({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <>
      <span>{label}</span>
      <span className="flex min-w-0 items-center">{children}</span>
    </>
  );
}

export interface AmountFieldProps {
  readonly label: string;
  readonly value: number;
  readonly className?: string;
  /** Returns the nearest allowed value. */
  readonly take?: (typed: number) => number;
  onType(value: number): void;
}

export function AmountField({ label, value, className, take = (typed) => typed, onType }: AmountFieldProps) {
  // Typed text is kept, so that an incomplete number such as "2." doesn't change while the user types.
  const [typed, setTyped] = useState<string | null>(null);
  const change = (text: string) => {
    const number = text.trim() === '' ? 0 : numberIn(text);
    const accepted = number === null ? null : take(number);
    setTyped(text.trim() === '' || number === accepted ? text : null);
    if (accepted !== null) onType(accepted);
  };
  return (
    <GlassInput
      aria-label={label}
      inputMode="decimal"
      autoComplete="off"
      className={`${LOOK} text-right tabular-nums ${className ?? ''}`}
      value={typed ?? String(value)}
      onFocus={selectAll}
      onBlur={() => {
        if (typed !== null) readTyped('number', typed);
        setTyped(null);
      }}
      onChange={({ target }) => change(target.value)}
      onKeyDown={(event) => {
        // Otherwise Enter would confirm the dialog with the last valid value.
        if (event.key === 'Enter' && typed?.trim() && readTyped('number', typed) === null)
          event.preventDefault();
        const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
        if (step === undefined) return;
        event.preventDefault();
        change(String(value + step));
      }}
    />
  );
}
