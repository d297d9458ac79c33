import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { cn } from '../../../../kit/cn';
import { BusyRing } from '../../../../kit/loading/BusyRing';
import { selectAll, useTypedText } from '../../../kit/useTypedText';
import type { RevitNamed } from '../../editorTypes';
import { type RevitParamKind, revitParamEditText, VARIES } from './paramRows';

export interface RevitParamEditorProps {
  readonly label: string;
  readonly kind: RevitParamKind;
  readonly display: string;
  readonly varies?: boolean;
  readonly value?: unknown;
  /** Null while the options are being loaded. */
  readonly options?: readonly RevitNamed[] | null;
  /** Whether Revit is applying an edit of these elements. */
  readonly busy?: boolean;
  /**
   * Called with the text, the chosen option, or the value that the field had when the user began to type. May
   * return a promise. Until it is settled, the field shows the typed text.
   */
  readonly onCommit: (text: string, option?: RevitNamed, seen?: unknown) => unknown;
  /** Called with a function that commits the typed value, or with null when no value is waiting. */
  readonly onDirty?: ((commit: (() => void) | null) => void) | undefined;
  readonly onOpenOptions?: (() => void) | undefined;
}

/**
 * Field for the value of a parameter. It stays enabled while Revit is busy, so that the user can already type
 * the next value.
 */
export function RevitParamEditor(props: RevitParamEditorProps) {
  const { kind, display, varies, busy } = props;
  if (kind === 'readonly') {
    return (
      <span title={display} className={cn('min-w-0 flex-1 truncate px-1.5 text-ink-3', varies && 'italic')}>
        {display}
      </span>
    );
  }
  return (
    <span
      title={busy ? 'Applying in Revit…' : display || undefined}
      aria-busy={busy}
      className="flex min-w-0 flex-1 items-center gap-1"
    >
      {control(props)}
      {busy && <BusyRing className="mr-1 size-3 shrink-0 border" />}
    </span>
  );
}

function control(props: RevitParamEditorProps): ReactNode {
  switch (props.kind) {
    case 'yesno':
      return <YesNo {...props} />;
    case 'level':
    case 'phase':
    case 'workset':
    case 'select':
      return <Choice {...props} />;
    default:
      return <TypedValue {...props} />;
  }
}

function YesNo({ label, display, varies = false, value, onCommit }: RevitParamEditorProps) {
  const isOn = !varies && (value === 1 || value === true || value === 'Yes' || display === 'Yes');
  return (
    <label className="flex min-w-0 flex-1 items-center gap-1.5 px-1.5">
      <input
        type="checkbox"
        aria-label={label}
        className="size-3.5 accent-accent"
        ref={(box) => {
          if (box) box.indeterminate = varies;
        }}
        checked={isOn}
        onChange={(event) => onCommit(event.target.checked ? '1' : '0')}
      />
      {varies ? VARIES : isOn ? 'Yes' : 'No'}
    </label>
  );
}

function Choice(props: RevitParamEditorProps) {
  const { label, display, varies, value, options, onCommit, onOpenOptions } = props;
  const current = varies || value === undefined || value === null ? '' : String(value);
  const isListed = options?.some(({ id }) => String(id) === current);
  return (
    <select
      aria-label={label}
      value={current}
      className="h-5 min-w-0 flex-1 truncate rounded-sm bg-transparent px-0.5 hover:bg-hover"
      onFocus={onOpenOptions}
      onPointerDown={onOpenOptions}
      onChange={({ target }) => {
        const option = options?.find(({ id }) => String(id) === target.value);
        if (option) onCommit(option.name, option);
      }}
    >
      {!isListed && <option value={current}>{varies ? VARIES : display}</option>}
      {options === null && <option disabled>Reading from Revit…</option>}
      {options?.map(({ id, name }) => (
        <option key={id} value={String(id)}>
          {name}
        </option>
      ))}
    </select>
  );
}

const UNITS: Partial<Record<RevitParamKind, string>> = { mm: 'mm', deg: '°' };

function TypedValue({ label, kind, display, varies, value, onCommit, onDirty }: RevitParamEditorProps) {
  const text = revitParamEditText(kind, display, value);
  const canEmpty = varies === true && kind === 'text';
  const seen = useRef<{ readonly value: unknown } | null>(null);
  const { typed, isEmptied, leave, field } = useTypedText(canEmpty ? null : text, (wanted, isAhead) => {
    if (!canEmpty && !isAhead && wanted.trim() === text.trim()) return undefined;
    // The user expects the previous text, which may replace the value before this one is sent.
    return onCommit(wanted, undefined, isAhead ? undefined : seen.current?.value);
  });
  const isDirty = isEmptied || (typed !== null && typed !== text);
  const unit = UNITS[kind];
  const report = useEffectEvent((waits: boolean) => onDirty?.(waits ? leave : null));
  useEffect(() => {
    if (!isDirty) return;
    report(true);
    return () => report(false);
  }, [isDirty]);

  return (
    <>
      <input
        {...field}
        onFocus={selectAll}
        onChange={(event) => {
          seen.current ??= { value };
          field.onChange(event);
        }}
        onBlur={() => {
          field.onBlur();
          seen.current = null;
        }}
        aria-label={label}
        placeholder={varies && !isEmptied ? VARIES : undefined}
        inputMode={kind === 'text' ? undefined : 'decimal'}
        className={cn(
          'h-5 min-w-0 flex-1 rounded-sm border bg-transparent px-1.25 placeholder:text-ink-3 placeholder:italic',
          isDirty ? 'border-accent' : 'border-transparent hover:border-line-strong',
        )}
      />
      {unit && <span className="shrink-0 pr-1.5 text-ink-3">{unit}</span>}
    </>
  );
}
