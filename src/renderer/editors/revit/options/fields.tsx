import type { ComponentProps } from 'react';
import { cn } from '../../../kit/cn';
import { readTyped, type TypedKind } from '../../../kit/text/typedNumber';
import { selectAll, useTypedText } from '../../kit/useTypedText';
import type { ToolOption } from './toolOption';

// The label fades together with its field, which would otherwise fade twice.
const LABEL =
  'flex shrink-0 items-center gap-1.5 whitespace-nowrap has-disabled:opacity-50 [&>:disabled]:opacity-100';

interface TypedFieldProps {
  readonly label: string;
  readonly title?: string | undefined;
  readonly value: string;
  readonly disabled?: boolean;
  readonly className?: string;
  readonly inputMode?: ComponentProps<'input'>['inputMode'];
  onCommit(typed: string): void;
}

function TypedField({ label, title, value, disabled, className, inputMode, onCommit }: TypedFieldProps) {
  const { field } = useTypedText(value, onCommit);
  return (
    <label title={title} className={LABEL}>
      {label}
      <input
        {...field}
        onFocus={selectAll}
        aria-label={label || title}
        disabled={disabled}
        inputMode={inputMode}
        className={cn('field h-5.5 px-1.5 text-xs', className)}
      />
    </label>
  );
}

type NumberKind = 'mm' | 'deg' | 'plain';

const NUMBERS: Readonly<
  Record<NumberKind, { readonly typedAs: TypedKind; readonly factor: number; readonly digits: number }>
> = {
  mm: { typedAs: 'length', factor: 1000, digits: 0 },
  deg: { typedAs: 'angle', factor: 1, digits: 2 },
  plain: { typedAs: 'number', factor: 1, digits: 0 },
};

export function shownNumber(kind: NumberKind, value: number): string {
  const { factor, digits } = NUMBERS[kind];
  return String(Number((value * factor).toFixed(digits)));
}

/** Returns the typed number, or null if it is invalid or equals the shown value. */
export function typedNumber(kind: NumberKind, typed: string, shown: string): number | null {
  const { typedAs, factor } = NUMBERS[kind];
  const value = readTyped(typedAs, typed);
  return value !== null && value !== Number(shown) / factor ? value : null;
}

/** Renders an option as a control in the Options Bar. */
export function OptionField({ option }: { readonly option: ToolOption }) {
  switch (option.kind) {
    case 'rule':
      return <span aria-hidden="true" className="h-4 w-px shrink-0 bg-line-strong" />;
    case 'text':
      return (
        <span title={option.title} className="shrink-0 whitespace-nowrap text-ink-3">
          {option.text}
        </span>
      );
    case 'mm':
    case 'deg':
    case 'plain': {
      const { kind, label, title, onCommit } = option;
      const shown = shownNumber(kind, option.value);
      return (
        <TypedField
          {...{ label, title }}
          value={shown}
          disabled={!onCommit}
          inputMode="decimal"
          className="w-14 text-right tabular-nums"
          onCommit={(typed) => {
            const value = typedNumber(kind, typed, shown);
            if (value !== null) onCommit?.(value);
          }}
        />
      );
    }
    case 'line': {
      const { label, title, value, onCommit } = option;
      return (
        <TypedField
          {...{ label, title, value }}
          className="w-28"
          onCommit={(typed) => typed !== value && onCommit(typed)}
        />
      );
    }
    case 'choice':
      return <ChoiceField option={option} />;
    case 'check': {
      const { label, title, checked, onToggle } = option;
      return (
        <label title={title} className={LABEL}>
          <input
            type="checkbox"
            className="size-3.5 accent-accent"
            checked={checked}
            disabled={!onToggle}
            onChange={() => onToggle?.()}
          />
          {label}
        </label>
      );
    }
    case 'button':
      return (
        <button
          type="button"
          title={option.title}
          disabled={!option.onPress}
          className="h-5.5 shrink-0 rounded-sm border border-line-strong px-2 not-disabled:hover:bg-hover disabled:opacity-50"
          onClick={option.onPress}
        >
          {option.label}
        </button>
      );
    default:
      return option satisfies never;
  }
}

function ChoiceField({ option }: { readonly option: Extract<ToolOption, { kind: 'choice' }> }) {
  const { label, title, value, choices, onChoice } = option;
  const isKnown = choices.some(({ id }) => String(id) === String(value));
  return (
    <label title={title} className={LABEL}>
      {label}
      <select
        aria-label={label || title}
        // If the value is not among the choices, the first choice is shown, but the value stays until the
        // user selects one.
        value={String(isKnown ? value : (choices[0]?.id ?? ''))}
        disabled={!onChoice}
        className="field h-5.5 max-w-44 pl-1 text-xs"
        onChange={(event) => onChoice?.(event.target.value)}
      >
        {choices.map(({ id, name }) => (
          <option key={id} value={String(id)}>
            {name}
          </option>
        ))}
      </select>
    </label>
  );
}
