import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { toast } from 'sonner';
import type { ArchicadOp } from '../../../../../shared/cad/archicad/operations';
import { useArchicad } from '../../editorContext';
import type { ArchicadOutcome } from '../../editorTypes';

export interface ProjectEdit {
  readonly ops: readonly ArchicadOp[];
  readonly label: string;
  /** Question about what the edit deletes, asked before it is sent. */
  readonly question?: { readonly title: string; readonly description: string };
}

export interface ProjectEdits {
  readonly isSending: boolean;
  /** The reason why the last edit was refused, if the dialog shows it; otherwise null. */
  readonly problem: string | null;
  /** `onEnd` is not called if the user declines the question or closes the dialog. */
  send(edit: ProjectEdit, onEnd: (outcome: ArchicadOutcome) => void): void;
}

/**
 * Sends edits from a dialog, which stays unchanged until Archicad has responded. `showsProblem`: whether the
 * dialog shows refusals itself. Otherwise they appear as messages.
 */
export function useProjectEdits(showsProblem = false): ProjectEdits {
  const { store, edits } = useArchicad();
  const [isSending, setSending] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  return {
    isSending,
    problem,
    send(edit, onEnd) {
      if (isSending) return;
      const { ops, label, question } = edit;
      const focused = document.activeElement;
      const onConfirm = async () => {
        setSending(true);
        setProblem(null);
        const outcome = await edits.runEdit({
          op: 'batch',
          specs: ops,
          label,
          ...(showsProblem && { isShownByCaller: true }),
        });
        const message = showsProblem && 'message' in outcome ? outcome.message : null;
        if (!isShown.current) {
          if (message !== null) toast.error(message);
          return;
        }
        setProblem(message);
        // Fields lose the focus while the edit is being sent, so it is restored here.
        flushSync(() => setSending(false));
        if (focused instanceof HTMLElement && document.activeElement === document.body) focused.focus();
        onEnd(outcome);
      };
      if (!question) void onConfirm();
      else store.getState().ask({ ...question, confirmLabel: 'Delete', destructive: true, onConfirm });
    },
  };
}
