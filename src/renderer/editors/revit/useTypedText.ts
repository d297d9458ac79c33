import {
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';

type Input = HTMLInputElement;

export interface TypedText {
  /** Null while nothing was typed. */
  readonly typed: string | null;
  /** Leaves the field, which takes what was typed. */
  readonly leave: () => void;
  readonly field: {
    readonly ref: RefObject<Input | null>;
    readonly value: string;
    readonly onFocus: (event: FocusEvent<Input>) => void;
    readonly onChange: (event: ChangeEvent<Input>) => void;
    readonly onBlur: () => void;
    readonly onKeyDown: (event: KeyboardEvent<Input>) => void;
  };
}

/**
 * For a field whose text counts once it is left, in whatever way; only Escape gives it up. Meanwhile nothing
 * that comes from elsewhere replaces it.
 */
export function useTypedText(shown: string, onCommit: (typed: string) => void): TypedText {
  const ref = useRef<Input>(null);
  const [typed, setTyped] = useState<string | null>(null);
  const isDiscarded = useRef(false);
  const isTyping = typed !== null;
  const leave = () => ref.current?.blur();
  const commit = useEffectEvent(() => {
    setTyped(null);
    if (typed !== null && !isDiscarded.current) onCommit(typed);
    isDiscarded.current = false;
  });

  useEffect(() => {
    if (!isTyping) return;
    // The drawing hears a press before the field loses the keyboard, and would work with what held until then.
    const onPointerDown = ({ target }: PointerEvent) => {
      if (target !== ref.current) ref.current?.blur();
    };
    window.addEventListener('pointerdown', onPointerDown, true);
    return () => window.removeEventListener('pointerdown', onPointerDown, true);
  }, [isTyping]);
  // A field that goes while somebody types is never told that it lost the keyboard.
  useEffect(() => () => commit(), []);

  return {
    typed,
    leave,
    field: {
      ref,
      value: typed ?? shown,
      onFocus: ({ currentTarget }) => currentTarget.select(),
      onChange: ({ target }) => setTyped(target.value),
      onBlur: () => commit(),
      onKeyDown(event) {
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        isDiscarded.current = event.key === 'Escape';
        leave();
      },
    },
  };
}
