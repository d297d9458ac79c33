import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import { extensionIndex } from './names';
import { typedName } from './typedName';

export interface InlineNameInputProps {
  readonly label: string;
  readonly initialName: string;
  /**
   * Determines the initial selection: the whole name of a folder, but only the part before the extension of a
   * file.
   */
  readonly kind: 'file' | 'folder';
  /** Names of the other entries, in lower case. */
  readonly takenNames: ReadonlySet<string>;
  /** Extension that is added to names without one. */
  readonly extension?: string;
  /** Applies the name. Returns the reason for a failure, or null. */
  onCommit(name: string): Promise<string | null>;
  onCancel(): void;
}

const keepFromRow = (event: MouseEvent) => event.stopPropagation();

export function InlineNameInput(props: InlineNameInputProps) {
  const { label, initialName, kind, takenNames, extension, onCommit, onCancel } = props;
  /** Null until the user types. Until then, the suggested name may change if another entry takes it. */
  const [typed, setTyped] = useState<string | null>(null);
  const [refusal, setRefusal] = useState<string | null>(null);
  const [committing, setCommitting] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const tree = useRef<HTMLElement>(null);
  /**
   * A ref and not state, because cancelling blurs the input, which triggers a second end before the next
   * render.
   */
  const ended = useRef(false);
  const { name, problem } = typedName(typed ?? initialName, takenNames, extension);
  const message = committing ? null : (refusal ?? problem);

  useLayoutEffect(() => {
    if (typed !== null) return;
    tree.current = input.current?.closest<HTMLElement>('[role=tree]') ?? null;
    input.current?.focus({ preventScroll: true });
    input.current?.setSelectionRange(0, kind === 'folder' ? initialName.length : extensionIndex(initialName));
  }, [typed, kind, initialName]);

  /** Returns the focus to the tree, unless the user has moved it elsewhere in the meantime. */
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
          // During text composition, Enter and Escape belong to the input method.
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Escape') cancel();
          else if (event.key === 'Enter') void commit(false);
        }}
        // The name isn't committed when only the window loses the focus to another application.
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

/** Defined outside the component, so that the ref callback only runs on mount and not on every render. */
const show = (bubble: HTMLElement | null) => bubble?.showPopover();

/**
 * Shows the problem with the name that is being typed. The bubble is a popover, because the tree would clip
 * it, and CSS anchors it to the input.
 */
function InlineErrorBubble({ message }: { readonly message: string }) {
  return (
    <p
      ref={show}
      popover="manual"
      role="alert"
      className="pointer-events-none inset-auto top-[calc(anchor(bottom)+4px)] left-[anchor(left)] m-0 w-[max(200px,anchor-size(width))] rounded-sm border border-danger bg-raised px-2 py-1 text-danger text-sm shadow-md [position-anchor:--inline-name] [position-try-fallbacks:flip-block]"
    >
      {message}
    </p>
  );
}
