import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import { InlineErrorBubble } from './InlineErrorBubble';
import { extensionIndex } from './names';
import { typedName } from './typedName';

export interface InlineNameInputProps {
  readonly label: string;
  readonly initialName: string;
  /** Folders are renamed whole; of a file's name the extension stays unless the person changes it. */
  readonly kind: 'file' | 'folder';
  /** In lower case. */
  readonly takenNames: ReadonlySet<string>;
  /** For names that are typed without one. */
  readonly extension?: string;
  /** Answers why the name could not be given, or null. */
  onCommit(name: string): Promise<string | null>;
  onCancel(): void;
}

const keepFromRow = (event: MouseEvent) => event.stopPropagation();

export function InlineNameInput(props: InlineNameInputProps) {
  const { label, initialName, kind, takenNames, extension, onCommit, onCancel } = props;
  /** Null until the person types: the suggested name changes when somebody else takes it. */
  const [typed, setTyped] = useState<string | null>(null);
  const [refusal, setRefusal] = useState<string | null>(null);
  const [committing, setCommitting] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const tree = useRef<HTMLElement>(null);
  /** Not state: giving the focus away, as a cancel does, ends the input a second time at once. */
  const ended = useRef(false);
  const { name, problem } = typedName(typed ?? initialName, takenNames, extension);
  const message = committing ? null : (refusal ?? problem);

  useLayoutEffect(() => {
    if (typed !== null) return;
    tree.current = input.current?.closest<HTMLElement>('[role=tree]') ?? null;
    input.current?.focus({ preventScroll: true });
    input.current?.setSelectionRange(0, kind === 'folder' ? initialName.length : extensionIndex(initialName));
  }, [typed, kind, initialName]);

  /** A person who has gone elsewhere meanwhile stays there. */
  function giveFocusBack() {
    const { activeElement } = document;
    if (activeElement === input.current || activeElement === document.body) {
      tree.current?.focus({ preventScroll: true });
    }
  }

  function cancel() {
    if (ended.current) return;
    ended.current = true;
    giveFocusBack();
    onCancel();
  }

  async function commit(leaving: boolean) {
    if (ended.current) return;
    if (problem !== null) {
      if (leaving) cancel();
      return;
    }
    ended.current = true;
    setCommitting(true);
    const failure = await onCommit(name);
    if (failure === null) {
      giveFocusBack();
      return;
    }
    ended.current = false;
    if (leaving) {
      cancel();
      return;
    }
    setCommitting(false);
    setRefusal(failure);
    input.current?.focus();
  }

  return (
    <>
      <input
        ref={input}
        aria-label={label}
        aria-invalid={message !== null}
        className="field h-5 min-w-0 flex-1 rounded-xs px-1 [anchor-name:--inline-name]"
        spellCheck={false}
        readOnly={committing}
        value={typed ?? initialName}
        onChange={(event) => {
          setTyped(event.target.value);
          setRefusal(null);
        }}
        onKeyDown={(event) => {
          // While an input method composes, both keys belong to it.
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Escape') cancel();
          else if (event.key === 'Enter') void commit(false);
        }}
        // Another application in front is no answer yet.
        onBlur={() => document.hasFocus() && void commit(true)}
        onMouseDown={keepFromRow}
        onClick={keepFromRow}
        onContextMenu={keepFromRow}
        onDragStart={keepFromRow}
      />
      {message !== null && <InlineErrorBubble message={message} />}
    </>
  );
}
