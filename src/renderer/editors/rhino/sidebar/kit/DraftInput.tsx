import { type ComponentProps, useRef } from 'react';
import type { RhinoExpectation } from '../../../../../shared/cad/rhino/operations';
import { cn } from '../../../../kit/cn';
import { useTypedText } from '../../../kit/useTypedText';
import { useRhino } from '../../editorContext';

export interface DraftInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur'> {
  /** Null if the selected objects have different texts. */
  readonly value: string | null;
  /** Whether Escape restores the previous value. */
  readonly canRevert?: boolean;
  /** Called with the text and with the state of the document when the user began to type. */
  onCommit(text: string, since: RhinoExpectation | null): void;
}

/** A text field that submits its value when it loses the focus. */
export function DraftInput(props: DraftInputProps) {
  const { value, canRevert = true, placeholder, onCommit, className, ...rest } = props;
  const { edits } = useRhino();
  /**
   * What the text belongs to. If other objects are selected in Rhino while the user types, it still belongs to the
   * ones before.
   */
  const start = useRef<{ readonly since: RhinoExpectation | null; readonly commit: typeof onCommit }>(null);
  const { typed, isEmptied, field } = useTypedText(value, (text) => {
    const { since = null, commit = onCommit } = start.current ?? {};
    start.current = null;
    return commit(text, since);
  });
  function noteStart(): void {
    if (typed === null || !start.current) start.current = { since: edits.now(), commit: onCommit };
  }
  return (
    <input
      type="text"
      spellCheck={false}
      className={cn('field h-5.5 w-full min-w-0 rounded-sm px-1.5 text-sm disabled:opacity-50', className)}
      {...field}
      onChange={(event) => {
        noteStart();
        field.onChange(event);
      }}
      onKeyDown={(event) => {
        noteStart();
        if (canRevert || event.key !== 'Escape') field.onKeyDown(event);
      }}
      placeholder={isEmptied ? undefined : (placeholder ?? (value === null ? 'Varies' : undefined))}
      {...rest}
    />
  );
}
