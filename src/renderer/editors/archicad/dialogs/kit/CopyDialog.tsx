import { type ReactNode, useEffect, useRef } from 'react';
import { isAccepted } from '../../../kit/edits/outcome';
import type { Answer } from '../../../kit/useResponse';
import { DialogButton, DialogFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import type { ArchicadOutcome } from '../../editorTypes';
import { ProjectDialog, type ProjectDialogProps, ReadState, useDiscardQuestion } from './ProjectDialog';
import { type ProjectEdit, useProjectEdits } from './useProjectEdits';

export interface CopyDialogProps extends Pick<ProjectDialogProps, 'title' | 'note' | 'className'> {
  /** Edit that OK sends: all differences from the data that was read. Null if there are none. */
  readonly edit: ProjectEdit | null;
  /**
   * Called if Archicad did not carry out the whole edit. The dialog stays open, so `edit` should then contain
   * what remains.
   */
  onLeft?(outcome: ArchicadOutcome): void;
  readonly children: ReactNode;
}

/** Dialog in which users change a copy of Archicad's data. OK sends the differences as one step. */
export function CopyDialog({ edit, onLeft, children, ...look }: CopyDialogProps) {
  const { closeDialog } = useArchicad().store.getState();
  const { isSending, send, problem } = useProjectEdits(true);
  // An edit that has been sent can't be cancelled, so there is nothing to discard.
  const confirmDiscard = useDiscardQuestion(edit !== null && !isSending);
  const apply = () =>
    edit &&
    send(edit, (outcome) => {
      if (isAccepted(outcome)) closeDialog();
      else onLeft?.(outcome);
    });
  return (
    <ProjectDialog {...look} onLeave={() => confirmDiscard(closeDialog)} onMain={apply}>
      <div inert={isSending} className="min-h-0 overflow-y-auto">
        {children}
      </div>
      {problem !== null && (
        <p role="alert" className="selectable px-3 pb-2 text-(--ac-orange) text-sm">
          {problem}
        </p>
      )}
      <DialogFooter>
        {isSending && <span className="mr-auto text-(--ac-text-2)">Sending to Archicad…</span>}
        <DialogButton onClick={closeDialog}>{isSending ? 'Close' : 'Cancel'}</DialogButton>
        <DialogButton primary disabled={edit === null} onClick={apply}>
          OK
        </DialogButton>
      </DialogFooter>
    </ProjectDialog>
  );
}

export interface ReadFormProps<Value> {
  readonly answer: Answer<Value>;
  /** Must contain the columns of the grid. */
  readonly className: string;
  readonly children: (read: Value) => ReactNode;
}

/** Fields of a `CopyDialog`, shown after the data has been read from Archicad. */
export function ReadForm<Value>({ answer, className, children }: ReadFormProps<Value>) {
  const { value, isMissing } = answer;
  const form = useRef<HTMLDivElement>(null);
  const isRead = value !== null;
  useEffect(() => {
    if (isRead) form.current?.querySelector<HTMLElement>('input, select')?.focus();
  }, [isRead]);
  if (!isRead) {
    return (
      <ReadState isMissing={isMissing} missingText="Archicad did not answer: open the project in Archicad." />
    );
  }
  return (
    <div ref={form} className={`grid items-center gap-x-3 gap-y-1.5 p-3 ${className}`}>
      {children(value)}
    </div>
  );
}
