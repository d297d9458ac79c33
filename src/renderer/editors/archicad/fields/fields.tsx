import { type ComponentProps, useEffect, useEffectEvent, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { useTypedText } from '../../kit/useTypedText';
import { ChevronDownIcon } from '../chrome/icons/controls';
import type { EditorIcon } from '../chrome/icons/drawIcon';
import type { FieldOption } from '../editorTypes';
import { type FieldUnit, infoUnits } from './units';

export const VARIES_TEXT = '<varies>';

/** False if the value was refused. The field then shows its previous value again. */
type Committed = Promise<boolean> | boolean | undefined;

/** `commit` is called once, when the field loses the focus with a changed text. */
function useDraft(
  shown: string | null,
  placeholder: string,
  commit: (draft: string, isAhead: boolean) => Committed,
) {
  const varies = shown === null && placeholder === VARIES_TEXT;
  const text = shown ?? '';
  const { typed, isEmptied, field } = useTypedText(
    varies ? null : text,
    (draft, isAhead) => commit(draft, isAhead) ?? true,
  );
  return {
    ...field,
    placeholder: shown === null && !isEmptied ? placeholder : undefined,
    // Dialogs don't close on Escape while a field has this attribute.
    'data-draft': typed === null || (typed === text && !isEmptied) ? undefined : '',
  };
}

/**
 * Prevents a dialog from closing on Escape while a field has unsaved text, because Escape resets the field.
 */
export function keepsDraft(event: { readonly target: EventTarget | null; preventDefault(): void }): void {
  if (event.target instanceof Element && event.target.matches('[data-draft]')) event.preventDefault();
}

interface FieldLook
  extends Pick<ComponentProps<'input'>, 'disabled' | 'title' | 'ref' | 'tabIndex' | 'aria-label'> {
  /**
   * "dialog" has a fixed width, "nav" fills the width of its parent, and "info" fills its parent completely.
   */
  readonly variant?: 'dialog' | 'nav' | 'info';
  readonly width?: number;
  readonly placeholder?: string;
}

const fieldClass = (variant: FieldLook['variant'], className = '') =>
  cn(
    'field h-[22px] min-w-0 rounded-[5px] px-1.5 text-sm',
    variant === 'nav' && 'w-full flex-1',
    variant === 'info' && 'size-full',
    className,
  );

export interface TextFieldProps extends FieldLook {
  /** Null if the selected elements differ. */
  readonly value: string | null;
  onCommit(value: string): Committed;
  readonly allowEmpty?: boolean;
  onFocus?(): void;
}

export function TextField(props: TextFieldProps) {
  const { value, onCommit, allowEmpty = true, variant = 'dialog', width = 120, ...others } = props;
  const { placeholder = VARIES_TEXT, ...rest } = others;
  const draft = useDraft(value, placeholder, (text) => (allowEmpty || text.trim() !== '') && onCommit(text));
  return (
    <input
      type="text"
      {...rest}
      {...draft}
      autoComplete="off"
      spellCheck={false}
      style={variant === 'dialog' ? { width } : undefined}
      className={fieldClass(variant)}
    />
  );
}

export interface NumberFieldProps extends FieldLook {
  /** Value in the unit of the model, or null if the selected elements have different values. */
  readonly value: number | null;
  readonly unit?: FieldUnit;
  onCommit(value: number): Committed;
  /** Called when the field is cleared. Only for optional values. */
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
    placeholder = VARIES_TEXT,
    ...rest
  } = props;
  const { toText, read } = infoUnits[unit];
  const shown = value === null ? null : toText(value);
  const draft = useDraft(shown, placeholder, (text, isAhead) => {
    if (text.trim() === '') return onClear ? onClear() : false;
    const typed = read(text);
    // If the text says the same as the value in another way, such as "2.8m", the field shows the value again.
    return typed !== null && (isAhead || toText(typed) !== shown) && onCommit(typed);
  });
  return (
    <input
      type="text"
      inputMode="decimal"
      {...rest}
      {...draft}
      autoComplete="off"
      style={variant === 'dialog' ? { width } : undefined}
      className={fieldClass(variant, 'text-right tabular-nums')}
    />
  );
}

export interface ColourFieldProps extends Omit<FieldLook, 'ref'> {
  /** A colour such as "#a0b1c2"; null if the selected elements differ or nothing is chosen. */
  readonly value: string | null;
  /** Colour shown while there is no value. */
  readonly colour?: string;
  onCommit(value: string): Committed;
  onClear?(): Committed;
}

export function ColourField(props: ColourFieldProps) {
  const { value, colour, onCommit, onClear, placeholder, variant = 'dialog', width, ...rest } = props;
  const [picked, setPicked] = useState<string | null>(null);
  const input = useRef<HTMLInputElement>(null);
  const commit = useEffectEvent((chosen: string) => {
    setPicked(null);
    void onCommit(chosen);
  });
  useEffect(() => {
    const element = input.current;
    // React's `onChange` reports every colour while the user picks one. The native event fires once, with the
    // final colour.
    const onColourChosen = () => element && commit(element.value);
    element?.addEventListener('change', onColourChosen);
    return () => element?.removeEventListener('change', onColourChosen);
  }, []);
  const shown = picked ?? value ?? colour;
  const swatch = (
    <input
      ref={input}
      type="color"
      {...rest}
      value={shown ?? '#ffffff'}
      className={cn(
        'field shrink-0 rounded-[5px] p-0.5 disabled:opacity-45',
        variant === 'dialog' ? 'h-5 w-8' : 'size-full',
        shown === undefined && 'opacity-60',
      )}
      onChange={(event) => setPicked(event.target.value)}
    />
  );
  if (variant !== 'dialog') return swatch;
  return (
    <span className="flex items-center gap-2 text-sm">
      {swatch}
      {value === null && picked === null ? (
        <span className="truncate text-(--ac-text-3)">{placeholder ?? VARIES_TEXT}</span>
      ) : (
        onClear && (
          <button
            type="button"
            className="focus-inset rounded-sm text-(--ac-text-2) underline hover:text-(--ac-text)"
            onClick={() => void onClear()}
          >
            Clear
          </button>
        )
      )}
    </span>
  );
}

export interface SelectFieldProps extends Omit<FieldLook, 'ref'> {
  /** Null if the selected elements differ. */
  readonly value: string | null;
  readonly options: readonly FieldOption[];
  onCommit(value: string): Committed;
  /** If set, the list contains an empty value with this label. */
  readonly emptyLabel?: string;
  /** Shown before the text, or instead of it with `iconOnly`. */
  readonly icon?: EditorIcon;
  readonly iconOnly?: boolean;
}

/** Matches a GUID with an optional prefix. */
const GUID_LIKE = /^([a-z]+:)?[0-9a-f]{8}-[0-9a-f]{4}-/i;

export function SelectField(props: SelectFieldProps) {
  const { value, options, onCommit, emptyLabel, icon: Icon, iconOnly = false, ...look } = props;
  const { variant = 'dialog', width = 140, placeholder = VARIES_TEXT, ...rest } = look;
  const isKnown = value === null || value === '' || options.some((option) => option.value === value);
  return (
    <span
      className={cn('relative inline-flex min-w-0', variant === 'dialog' ? 'h-[22px]' : 'size-full')}
      style={variant === 'dialog' ? { width } : undefined}
    >
      {Icon && (
        <Icon className="pointer-events-none absolute top-1/2 left-1.5 -translate-y-1/2 text-(--ac-icon)" />
      )}
      <select
        {...rest}
        value={value ?? (emptyLabel === undefined ? VARIES_TEXT : '')}
        className={cn(
          'field size-full appearance-none truncate rounded-[5px] pr-4 pl-1.5 text-sm',
          Icon && 'pl-7',
          iconOnly && 'text-transparent!',
          // The text is only a placeholder, not a choice of the user.
          value === null && 'text-(--ac-text-3)',
        )}
        onChange={({ currentTarget }) => void onCommit(currentTarget.value)}
      >
        {emptyLabel !== undefined && <option value="">{emptyLabel}</option>}
        {emptyLabel === undefined && value === null && (
          // Hidden, so that the placeholder can't be selected.
          <option hidden value={VARIES_TEXT}>
            {placeholder}
          </option>
        )}
        {!isKnown && (
          <option value={value}>{GUID_LIKE.test(value) ? 'Not listed: refresh the project' : value}</option>
        )}
        {options.map((option) => (
          <option key={option.value} value={option.value} disabled={option.disabled} title={option.title}>
            {option.label}
          </option>
        ))}
      </select>
      <ChevronDownIcon className="pointer-events-none absolute top-1/2 right-1 -translate-y-1/2" />
    </span>
  );
}
