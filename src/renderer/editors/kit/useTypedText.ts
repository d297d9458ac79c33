import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { isOnNotice } from '../../kit/commands/keys';

type Field = HTMLInputElement | HTMLTextAreaElement;

export interface TypedText<Element extends Field> {
  /** Text that the user has typed; null if there is none. */
  readonly typed: string | null;
  /** Whether the user has emptied a field whose elements have different values. */
  readonly isEmptied: boolean;
  /** Removes the focus from the field, which commits the text. */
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
  /** Whether the text has been committed. It stays visible until the value changes. */
  readonly isSent: boolean;
  readonly isEmptied?: boolean;
  /** Whether the field doesn't show the value of the previous text yet. */
  readonly isAhead?: boolean;
}

/**
 * Manages a text field that is committed when it loses the focus, for whatever reason. Only Escape discards
 * the text. While the user types, changes of the value don't replace the text.
 */
export function useTypedText<Element extends Field = HTMLInputElement>(
  /**
   * Null if the field belongs to elements with different values, and can be emptied: as it is empty already,
   * the user does so with Backspace or Delete.
   */
  value: string | null,
  /**
   * If this returns true or a promise for true, the text stays visible until the value changes. Otherwise the
   * field shows the value again. `isAhead` says that the value of the previous text has not arrived yet, so that
   * even a text that equals the value is a change.
   */
  onCommit: (typed: string, isAhead: boolean) => unknown,
): TypedText<Element> {
  const shown = value ?? '';
  /** The field in which the user types. */
  const typedIn = useRef<Element>(null);
  const [draft, setDraft] = useState<Draft | null>(null);
  const [shownBefore, setShownBefore] = useState(shown);
  /**
   * Commits the text with the callback from the time when it was typed. When the field loses the focus,
   * another element may already be selected.
   */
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
    // A drawing receives the press before the field loses the focus, so it would otherwise work with the old
    // value.
    const onPointerDown = ({ target }: PointerEvent) => {
      if (target !== typedIn.current && !isOnNotice(target)) typedIn.current?.blur();
    };
    window.addEventListener('pointerdown', onPointerDown, true);
    return () => window.removeEventListener('pointerdown', onPointerDown, true);
  }, [isTyping]);
  // A field that is removed while the user types gets no blur event.
  useEffect(
    () => () => {
      send.current?.();
      send.current = null;
    },
    [],
  );

  return {
    typed: draft?.text ?? null,
    isEmptied: draft?.isEmptied === true,
    leave,
    field: {
      value: draft?.text ?? shown,
      onChange({ target }) {
        const { value: text } = target;
        typedIn.current = target;
        const isAhead = draft?.isSent === true || draft?.isAhead === true;
        setDraft({ text, isSent: false, isAhead });
        send.current = text === shown && !isAhead ? null : () => onCommit(text, isAhead);
      },
      onBlur: () => isTyping && commit(),
      onKeyDown(event) {
        const { key, currentTarget, nativeEvent } = event;
        const isErasing = key === 'Backspace' || key === 'Delete';
        // A key that is still held after it has removed a typed text must not empty the elements.
        if (value === null && currentTarget.value === '' && isErasing && !event.repeat) {
          typedIn.current = currentTarget;
          setDraft({ text: '', isSent: false, isEmptied: true });
          send.current = () => onCommit('', false);
        }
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

/** Selects the whole text on focus, because most fields are used to enter a new value. */
export const selectAll = ({ currentTarget }: FocusEvent<Field>): void => currentTarget.select();
