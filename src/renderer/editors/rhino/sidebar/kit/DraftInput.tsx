import type { ComponentProps } from 'react';
import { cn } from '../../../../kit/cn';
import { useTypedText } from '../../../kit/useTypedText';

export interface DraftInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur'> {
  /** Null if the selected objects have different texts. */
  readonly value: string | null;
  /** Whether Escape restores the previous value. */
  readonly canRevert?: boolean;
  onCommit(text: string): void;
}

/** A text field that submits its value when it loses the focus. */
export function DraftInput(props: DraftInputProps) {
  const { value, canRevert = true, placeholder, onCommit, className, ...rest } = props;
  const { isEmptied, field } = useTypedText(value, onCommit);
  return (
    <input
      type="text"
      spellCheck={false}
      className={cn('field h-5.5 w-full min-w-0 rounded-sm px-1.5 text-sm disabled:opacity-50', className)}
      {...field}
      onKeyDown={(event) => (canRevert || event.key !== 'Escape') && field.onKeyDown(event)}
      placeholder={isEmptied ? undefined : (placeholder ?? (value === null ? 'Varies' : undefined))}
      {...rest}
    />
  );
}
