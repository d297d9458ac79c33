import { type ComponentProps, type KeyboardEvent, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { type FieldUnit, infoUnits, numberIn } from './units';

export const VARIES_TEXT = '<varies>';

/** False when the value was refused: the field then shows its old one again. */
type Committed = Promise<boolean> | boolean | undefined;

interface DraftField {
  /** As the field shows it when nobody types. */
  readonly shown: string;
  /** Called once, when the field is left with another text. */
  commit(draft: string): Committed | 'revert';
}

/** What is typed stays a draft until the field is left. Enter leaves it, and Escape takes the draft back first. */
function useDraft({ shown, commit }: DraftField) {
  const [typed, setTyped] = useState<string | null>(null);
  const [shownBefore, setShownBefore] = useState(shown);
  const isReverted = useRef(false);
  if (shown !== shownBefore) {
    setShownBefore(shown);
    setTyped(null);
  }
  return {
    value: typed ?? shown,
    // Dialogs leave Escape to a field with a draft.
    'data-draft': typed === null || typed === shown ? undefined : '',
    onChange: ({ target }: { readonly target: HTMLInputElement }) => setTyped(target.value),
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      const { key, currentTarget } = event;
      if (key !== 'Enter' && key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      isReverted.current = key === 'Escape';
      currentTarget.blur();
    },
    onBlur() {
      const draft = typed;
      const outcome = isReverted.current || draft === null || draft === shown ? 'revert' : commit(draft);
      isReverted.current = false;
      const revert = () => setTyped((now) => (now === draft ? null : now));
      if (outcome === 'revert' || outcome === false) revert();
      else if (outcome instanceof Promise) void outcome.then((taken) => taken || revert());
    },
  };
}

/** For a dialog: Escape in a field that is being changed is meant for the field. */
export function keepsDraft(event: { readonly target: EventTarget | null; preventDefault(): void }): void {
  if (event.target instanceof Element && event.target.matches('[data-draft]')) event.preventDefault();
}

interface FieldLook extends Pick<ComponentProps<'input'>, 'disabled' | 'title' | 'ref' | 'aria-label'> {
  /** Of a dialog, or as wide as what it stands in. */
  readonly variant?: 'dialog' | 'nav';
  readonly width?: number;
  readonly placeholder?: string;
}

const look = (variant: FieldLook['variant'], className = '') =>
  cn(
    'field h-[22px] min-w-0 rounded-[5px] px-1.5 text-sm disabled:text-(--ac-text-off)',
    variant === 'nav' && 'w-full flex-1',
    className,
  );

export interface TextFieldProps extends FieldLook {
  /** Null where the selected elements differ. */
  readonly value: string | null;
  onCommit(value: string): Committed;
  readonly allowEmpty?: boolean;
}

export function TextField(props: TextFieldProps) {
  const { value, onCommit, allowEmpty = true, variant = 'dialog', width = 120, placeholder, ...rest } = props;
  const draft = useDraft({
    shown: value ?? '',
    commit: (text) => (!allowEmpty && text.trim() === '' ? 'revert' : onCommit(text)),
  });
  return (
    <input
      type="text"
      {...rest}
      {...draft}
      placeholder={value === null ? (placeholder ?? VARIES_TEXT) : undefined}
      autoComplete="off"
      spellCheck={false}
      style={variant === 'dialog' ? { width } : undefined}
      className={look(variant)}
    />
  );
}

export interface NumberFieldProps extends FieldLook {
  /** In the model's unit; null where the selected elements differ. */
  readonly value: number | null;
  readonly unit?: FieldUnit;
  onCommit(value: number): Committed;
  /** For a value that may be absent. */
  onClear?(): Committed;
}

export function NumberField(props: NumberFieldProps) {
  const {
    value,
    unit = 'mm',
    onCommit,
    onClear,
    variant = 'dialog',
    width = 64,
    placeholder,
    ...rest
  } = props;
  const { toText, toValue } = infoUnits[unit];
  const draft = useDraft({
    shown: value === null ? '' : toText(value),
    commit(text) {
      if (text.trim() === '') return onClear ? onClear() : 'revert';
      const number = numberIn(text);
      return number === null ? 'revert' : onCommit(toValue(number));
    },
  });
  return (
    <input
      type="text"
      inputMode="decimal"
      {...rest}
      {...draft}
      placeholder={value === null ? (placeholder ?? VARIES_TEXT) : undefined}
      autoComplete="off"
      style={variant === 'dialog' ? { width } : undefined}
      className={look(variant, 'text-right tabular-nums')}
    />
  );
}
