import type { ComponentProps, KeyboardEvent } from 'react';
import { cn } from '../../../../kit/cn';
import { useDraft } from './useDraft';

export interface DraftInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur'> {
  readonly value: string;
  /** Escape puts the value back. */
  readonly canRevert?: boolean;
  onCommit(text: string): void;
}

/** A field whose text counts once it is left. */
export function DraftInput({ value, canRevert = true, onCommit, className, ...rest }: DraftInputProps) {
  const draft = useDraft(value, onCommit);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape' && canRevert) {
      draft.drop();
      event.preventDefault();
    } else if (event.key !== 'Enter') return;
    event.currentTarget.blur();
  }

  return (
    <input
      type="text"
      spellCheck={false}
      className={cn('field h-5.5 w-full min-w-0 rounded-sm px-1.5 text-sm disabled:opacity-50', className)}
      value={draft.text}
      onKeyDown={onKeyDown}
      onChange={({ target }) => draft.type(target.value)}
      onBlur={draft.end}
      {...rest}
    />
  );
}
