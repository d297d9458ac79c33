import { type ComponentProps, type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { cn } from '../../../../kit/cn';

type Draft = RefObject<(() => void) | null>;

function end(draft: Draft): void {
  const commit = draft.current;
  draft.current = null;
  commit?.();
}

export interface DraftInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur'> {
  readonly value: string;
  /** Escape puts the value back. */
  readonly canRevert?: boolean;
  /** Called with what was typed when somebody leaves the field, by whichever way. */
  onCommit(text: string): void;
}

/** A field whose text counts once it is left. What Rhino changes meanwhile doesn't replace what is being typed. */
export function DraftInput({ value, canRevert = true, onCommit, className, ...rest }: DraftInputProps) {
  const [text, setText] = useState<string | null>(null);
  /** With the receiver of when it was typed: by the time that it ends, other objects may be selected. */
  const draft: Draft = useRef(null);
  useEffect(() => () => end(draft), []);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape' && canRevert) {
      draft.current = null;
      event.preventDefault();
    } else if (event.key !== 'Enter') return;
    event.currentTarget.blur();
  }

  return (
    <input
      type="text"
      spellCheck={false}
      className={cn('field h-5.5 w-full min-w-0 rounded-sm px-1.5 text-sm disabled:opacity-50', className)}
      value={text ?? value}
      onKeyDown={onKeyDown}
      onChange={({ target }) => {
        const typed = target.value;
        setText(typed);
        draft.current = () => {
          if (typed !== value) onCommit(typed);
        };
      }}
      onBlur={() => {
        end(draft);
        setText(null);
      }}
      {...rest}
    />
  );
}
