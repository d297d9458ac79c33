import { ChevronDown, ChevronUp } from 'lucide-react';
import { useEffect, useEffectEvent, useRef } from 'react';
import type { RhinoColor } from '../../../../../shared/cad/rhino/document';
import type { RhinoExpectation } from '../../../../../shared/cad/rhino/operations';
import { cn } from '../../../../kit/cn';
import { readTyped } from '../../../../kit/text/typedNumber';
import { DraftInput, type DraftInputProps } from './DraftInput';
import { RhinoPanelRow } from './frame';
import { hexToRgb, rgbToHex } from './values';

export interface RhinoTextInputProps {
  /** Null if the selected objects have different texts. */
  readonly value: string | null;
  readonly label: string;
  readonly placeholder?: string | undefined;
  readonly disabled?: boolean;
  readonly onCommit: DraftInputProps['onCommit'];
}

export const RhinoTextInput = ({ label, ...rest }: RhinoTextInputProps) => (
  <DraftInput aria-label={label} {...rest} />
);

/**
 * Time in ms for which a step continues from the value sent last, because Rhino's response may not have
 * arrived yet.
 */
const ANSWER_MS = 1500;

export interface RhinoNumberInputProps {
  readonly value: number | null;
  readonly label: string;
  readonly step?: number;
  readonly digits?: number;
  readonly disabled?: boolean;
  readonly placeholder?: string | undefined;
  /** Called with the value and, if it was typed, with the state of the document when the user began to type. */
  onCommit(value: number, since?: RhinoExpectation | null): void;
}

export function RhinoNumberInput({
  value,
  label,
  step = 1,
  digits = 3,
  disabled = false,
  placeholder,
  onCommit,
}: RhinoNumberInputProps) {
  const sent = useRef({ value: 0, until: 0 });
  function send(next: number, since?: RhinoExpectation | null): void {
    sent.current = { value: next, until: Date.now() + ANSWER_MS };
    onCommit(next, since);
  }
  function take(text: string, since: RhinoExpectation | null): void {
    const typed = readTyped('number', text);
    if (typed !== null && typed !== value) send(typed, since);
  }
  function stepBy(by: number): void {
    if (value !== null) send((Date.now() < sent.current.until ? sent.current.value : value) + by);
  }
  const stepButton = (name: string, by: number, Icon: typeof ChevronUp) => (
    <button
      type="button"
      tabIndex={-1}
      aria-label={name}
      disabled={disabled || value === null}
      className="flex h-2.5 w-4 items-center justify-center rounded-xs text-ink-3 disabled:opacity-40 enabled:hover:bg-hover enabled:hover:text-ink"
      onClick={() => stepBy(by)}
    >
      <Icon aria-hidden="true" className="size-2.5" />
    </button>
  );
  return (
    <span className="flex min-w-0 flex-1 items-center gap-0.5">
      <DraftInput
        inputMode="decimal"
        aria-label={label}
        className="tabular-nums"
        canRevert={false}
        value={value === null ? '' : value.toFixed(digits)}
        disabled={disabled}
        placeholder={placeholder}
        onCommit={take}
      />
      <span className="flex shrink-0 flex-col">
        {stepButton('Increase', step, ChevronUp)}
        {stepButton('Decrease', -step, ChevronDown)}
      </span>
    </span>
  );
}

export interface RhinoSelectOption<Value extends string = string> {
  readonly value: Value;
  readonly label: string;
  readonly disabled?: boolean;
}

export interface RhinoSelectProps<Value extends string> {
  /** Null if the selected objects have different values. */
  readonly value: string | null;
  readonly label: string;
  readonly options: readonly RhinoSelectOption<Value>[];
  readonly disabled?: boolean;
  readonly className?: string;
  onChange(value: Value): void;
}

export function RhinoSelect<Value extends string>(props: RhinoSelectProps<Value>) {
  const { value, label, options, disabled, className, onChange } = props;
  return (
    <select
      aria-label={label}
      className={cn(
        'field h-5.5 w-full min-w-0 truncate rounded-sm px-1 text-sm disabled:opacity-50 [&_option]:bg-raised [&_option]:text-ink',
        className,
      )}
      value={value ?? ''}
      disabled={disabled}
      onChange={({ target }) => {
        const chosen = options.find((option) => option.value === target.value);
        if (chosen && chosen.value !== '') onChange(chosen.value);
      }}
    >
      {value === null && <option value="">Varies</option>}
      {options.map((option) => (
        <option key={option.value} value={option.value} disabled={option.disabled}>
          {option.label}
        </option>
      ))}
    </select>
  );
}

export interface RhinoTriCheckboxProps {
  readonly label?: string;
  /** Accessible name, needed if the label is outside the component. */
  readonly name?: string;
  /** Null if the selected objects have different values. */
  readonly checked: boolean | null;
  readonly disabled?: boolean;
  readonly title?: string | undefined;
  onChange?(checked: boolean): void;
}

export function RhinoTriCheckbox({ label, name, checked, disabled, title, onChange }: RhinoTriCheckboxProps) {
  const box = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (box.current) box.current.indeterminate = checked === null;
  }, [checked]);
  return (
    <label
      title={title}
      className={cn('flex min-h-5.5 items-center gap-1.5 text-sm', disabled && 'text-ink-3 opacity-70')}
    >
      <input
        ref={box}
        type="checkbox"
        aria-label={name}
        className="size-3.5 shrink-0 accent-accent"
        checked={checked === true}
        disabled={disabled}
        onChange={({ target }) => onChange?.(target.checked)}
      />
      {label}
    </label>
  );
}

export const RhinoCheckRow = ({
  label,
  title,
  ...rest
}: Omit<RhinoTriCheckboxProps, 'name'> & { readonly label: string }) => (
  <RhinoPanelRow label={label} title={title}>
    <RhinoTriCheckbox name={label} {...rest} />
  </RhinoPanelRow>
);

export interface RhinoColorSwatchProps {
  readonly color: RhinoColor | null;
  readonly title?: string;
  readonly disabled?: boolean;
  readonly shape?: 'square' | 'diamond';
  /** Called when the user picks a colour. Without it, the colour is read-only. */
  onChange?(color: RhinoColor): void;
}

export function RhinoColorSwatch({ color, title, disabled, shape, onChange }: RhinoColorSwatchProps) {
  const input = useRef<HTMLInputElement>(null);
  /** `onChange` from when the picker was opened, because other objects may be selected in Rhino before it closes. */
  const opened = useRef<typeof onChange>(undefined);
  const take = useEffectEvent((hex: string) => (opened.current ?? onChange)?.(hexToRgb(hex)));
  const hex = color && rgbToHex(color);
  // Listens to the native event, which fires when the picker closes. React's `onChange` fires for every move
  // in the picker, and each would be an undo step in Rhino.
  useEffect(() => {
    const field = input.current;
    const onPick = () => field && take(field.value);
    field?.addEventListener('change', onPick);
    return () => field?.removeEventListener('change', onPick);
  }, []);
  useEffect(() => {
    if (input.current) input.current.value = hex ?? '#808080';
  }, [hex]);
  return (
    <span
      title={title}
      className={cn(
        'relative inline-flex size-3.5 shrink-0 border border-line-strong focus-within:outline-2 focus-within:outline-focus',
        shape === 'diamond' && 'scale-80 rotate-45',
      )}
      style={{ background: hex ?? 'transparent' }}
    >
      <input
        ref={input}
        type="color"
        aria-label={title ?? 'Colour'}
        disabled={disabled || !onChange}
        className="absolute inset-0 size-full opacity-0"
        onClick={() => {
          opened.current = onChange;
        }}
      />
    </span>
  );
}
