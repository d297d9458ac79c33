import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ArchicadOp } from '../../../../../shared/cad/archicad/operations';
import { useArchicad } from '../../editorContext';
import type { ArchicadOutcome } from '../../editorTypes';

export interface ProjectEdit {
  readonly ops: readonly ArchicadOp[];
  readonly label: string;
  /** Asked before it is sent, about what it deletes. */
  readonly question?: { readonly title: string; readonly description: string };
}

export interface ProjectEdits {
  readonly isSending: boolean;
  /** Whatever else becomes of the edit leaves the dialog as it is. */
  send(edit: ProjectEdit, onTaken: (isDone: boolean) => void, onRefused?: () => void): void;
}

/** For dialogs: what somebody has entered stays until Archicad has taken it, so that it can be tried again. */
export function useProjectEdits(): ProjectEdits {
  const { store, edits } = useArchicad();
  const [isSending, setIsSending] = useState(false);
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  async function run(edit: ProjectEdit, focused: Element | null): Promise<ArchicadOutcome['became'] | null> {
    const { ops, label } = edit;
    setIsSending(true);
    const outcome = await edits.runEdit({ type: 'ops', ops, label });
    if (!isShown.current) return null;
    // Fields can't keep the keyboard meanwhile.
    flushSync(() => setIsSending(false));
    if (focused instanceof HTMLElement && document.activeElement === document.body) focused.focus();
    return outcome.became;
  }

  return {
    isSending,
    send(edit, onTaken, onRefused) {
      if (isSending) return;
      const focused = document.activeElement;
      const onConfirm = async () => {
        const became = await run(edit, focused);
        if (became === 'refused' || became === 'unknown') onRefused?.();
        else if (became) onTaken(became !== 'waiting');
      };
      if (!edit.question) void onConfirm();
      else {
        const confirm = { ...edit.question, confirmLabel: 'Delete', destructive: true, onConfirm };
        store.setState({ confirm });
      }
    },
  };
}
