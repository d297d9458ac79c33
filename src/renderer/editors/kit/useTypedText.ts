import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { isOnNotice } from '../../kit/commands/keys';

type Field = HTMLInputElement | HTMLTextAreaElement;

export interface TypedText<Element extends Field> {
  /** Null while nothing was typed. */
  readonly typed: string | null;
  /** Leaves the field, which takes what was typed. */
  readonly leave: () => void;
  readonly field: {
    readonly value: string;
    readonly onChange: (event: ChangeEvent<Element>) => void;
    readonly onBlur: () => void;
    readonly onKeyDown: (event: KeyboardEvent<Element>) => void;
  };
}

interface Draft {
  readonly text: string;
  /** It was taken, and stands until the value follows. */
  readonly isSent: boolean;
}

/**
 * For a field whose text counts once it is left, in whatever way; only Escape gives it up. Meanwhile nothing that
 * comes from elsewhere replaces it.
 */
export function useTypedText<Element extends Field = HTMLInputElement>(
  shown: string,
  /** The text stands until the value follows where this answers true, also later; else the value shows again. */
  onCommit: (typed: string) => unknown,
): TypedText<Element> {
  /** In which somebody types. */
  const typedIn = useRef<Element>(null);
  const [draft, setDraft] = useState<Draft | null>(null);
  const [shownBefore, setShownBefore] = useState(shown);
  /** With the receiver of when it was typed: by the time that the field is left, something else may be selected. */
  const send = useRef<(() => unknown) | null>(null);
  if (shown !== shownBefore) {
    setShownBefore(shown);
    if (draft?.isSent) setDraft(null);
  }
  const isTyping = draft !== null && !draft.isSent;
  const leave = () => typedIn.current?.blur();

  function commit(): void {
    const taken = send.current?.();
    send.current = null;
    const sent = draft && { ...draft, isSent: true };
    const isAnswered = !(taken instanceof Promise);
    setDraft(isAnswered && taken !== true ? null : sent);
    const drop = () => setDraft((now) => (now === sent ? null : now));
    if (!isAnswered) taken.then((holds) => holds === true || drop(), drop);
  }

  useEffect(() => {
    if (!isTyping) return;
    // A drawing hears a press before the field loses the keyboard, and would work with what held until then.
    const onPointerDown = ({ target }: PointerEvent) => {
      if (target !== typedIn.current && !isOnNotice(target)) typedIn.current?.blur();
    };
    window.addEventListener('pointerdown', onPointerDown, true);
    return () => window.removeEventListener('pointerdown', onPointerDown, true);
  }, [isTyping]);
  // A field that goes while somebody types is never told that it lost the keyboard.
  useEffect(
    () => () => {
      send.current?.();
      send.current = null;
    },
    [],
  );

  return {
    typed: draft?.text ?? null,
    leave,
    field: {
      value: draft?.text ?? shown,
      onChange({ target }) {
        const { value: text } = target;
        typedIn.current = target;
        setDraft({ text, isSent: false });
        send.current = text === shown ? null : () => onCommit(text);
      },
      onBlur: () => isTyping && commit(),
      onKeyDown(event) {
        const { key, currentTarget, nativeEvent } = event;
        const isLineBreak = key === 'Enter' && currentTarget.tagName === 'TEXTAREA';
        if (nativeEvent.isComposing || isLineBreak || (key !== 'Enter' && key !== 'Escape')) return;
        event.preventDefault();
        event.stopPropagation();
        if (key === 'Escape') send.current = null;
        currentTarget.blur();
      },
    },
  };
}

/** Most fields are there to get another value. */
export const selectAll = ({ currentTarget }: FocusEvent<Field>): void => currentTarget.select();
