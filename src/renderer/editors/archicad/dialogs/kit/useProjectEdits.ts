import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ArchicadOp } from '../../../../../shared/cad/archicad/operations';
import { useArchicad } from '../../editorContext';
import type { ArchicadOutcome } from '../../editorTypes';

export interface ProjectEdit {
  readonly ops: readonly ArchicadOp[];
  readonly label: string;
  /** GUIDs of the listed entries that the edit changes or deletes; left out if it adds an entry. */
  readonly entries?: readonly string[];
  /** Asked before it is sent, about what it deletes. */
  readonly question?: { readonly title: string; readonly description: string };
}

export interface ProjectEdits {
  readonly isSending: boolean;
  /** The edit that Archicad has yet to answer. */
  readonly sent: ProjectEdit | null;
  /** Nothing is called when the question is declined, or the dialog is gone by then. */
  send(edit: ProjectEdit, onEnd: (outcome: ArchicadOutcome) => void): void;
}

/** For dialogs, which stay as they are until Archicad has answered. */
export function useProjectEdits(): ProjectEdits {
  const { store, edits } = useArchicad();
  const [sent, setSent] = useState<ProjectEdit | null>(null);
  const isSending = sent !== null;
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  return {
    isSending,
    sent,
    send(edit, onEnd) {
      if (isSending) return;
      const { ops, label, question } = edit;
      const focused = document.activeElement;
      const onConfirm = async () => {
        setSent(edit);
        const outcome = await edits.runEdit({ op: 'batch', specs: ops, label });
        if (!isShown.current) return;
        // Fields can't keep the keyboard meanwhile.
        flushSync(() => setSent(null));
        if (focused instanceof HTMLElement && document.activeElement === document.body) focused.focus();
        onEnd(outcome);
      };
      if (!question) void onConfirm();
      else store.getState().ask({ ...question, confirmLabel: 'Delete', destructive: true, onConfirm });
    },
  };
}
