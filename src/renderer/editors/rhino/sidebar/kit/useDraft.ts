import { type RefObject, useEffect, useRef, useState } from 'react';

type Commit = RefObject<(() => void) | null>;

function finish(draft: Commit): void {
  const commit = draft.current;
  draft.current = null;
  commit?.();
}

export interface Draft {
  /** What is typed, or else the value. */
  readonly text: string;
  type(text: string): void;
  /** The field is left: what was typed counts. */
  end(): void;
  /** It shall not count. */
  drop(): void;
}

/** Text that counts once its field is left, by whichever way. What Rhino changes meanwhile doesn't replace it. */
export function useDraft(value: string, onCommit: (text: string) => void): Draft {
  const [text, setText] = useState<string | null>(null);
  /** With the receiver of when it was typed: by the time that it ends, other objects may be selected. */
  const draft: Commit = useRef(null);
  useEffect(() => () => finish(draft), []);
  return {
    text: text ?? value,
    type(typed) {
      setText(typed);
      draft.current = () => {
        if (typed !== value) onCommit(typed);
      };
    },
    end() {
      finish(draft);
      setText(null);
    },
    drop() {
      draft.current = null;
    },
  };
}
