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
  const since = useRef<RhinoExpectation>(null);
  const { typed, isEmptied, field } = useTypedText(value, (text) => onCommit(text, since.current));
  function noteStart(): void {
    if (typed === null) since.current = edits.now();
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
