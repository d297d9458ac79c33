import type { KeyboardEvent, ReactNode } from 'react';
import { Dialog, DialogDescription } from '../../../../kit/Dialog';
import { ArchicadDialog, DialogTitleBar } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';

export interface ProjectDialogProps {
  readonly title: string;
  readonly note: string;
  /** Tells its width. */
  readonly className: string;
  /** For Escape and clicks beside it. */
  readonly onLeave: () => void;
  /** What its main button does, which Enter presses from wherever it has no use of its own. */
  readonly onMain: () => void;
  readonly children: ReactNode;
}

/** The frame of the dialogs about the whole project. */
export function ProjectDialog(props: ProjectDialogProps) {
  const { title, note, className, onLeave, onMain, children } = props;
  return (
    <Dialog open onOpenChange={onLeave}>
      <ArchicadDialog className={className} onKeyDown={onEnter(onMain)}>
        <DialogTitleBar title={title} />
        <DialogDescription className="px-3 pt-3 text-(--ac-text-2) text-sm">{note}</DialogDescription>
        {children}
      </ArchicadDialog>
    </Dialog>
  );
}

/** Goes on at once, unless that would lose what somebody has typed and Archicad has not been given. */
export function useDiscardQuestion(isChanged: boolean): (goOn: () => void) => void {
  const { store } = useArchicad();
  return (onConfirm) => {
    if (!isChanged) onConfirm();
    else {
      store.getState().ask({
        title: 'Discard your changes?',
        description: 'Archicad does not have them yet.',
        confirmLabel: 'Discard',
        destructive: true,
        onConfirm,
      });
    }
  };
}

export interface ReadStateProps {
  readonly isMissing: boolean;
  /** What Archicad says by not answering. */
  readonly missingText?: string;
}

/** Stands where something will be that Archicad has yet to tell. */
export function ReadState({ isMissing, missingText = 'Archicad did not answer.' }: ReadStateProps) {
  const text = `${missingText} Look there for a dialog, too; Dolva keeps asking.`;
  return (
    <p role="status" className="p-3 text-(--ac-text-2)">
      {isMissing ? text : 'Reading Archicad…'}
    </p>
  );
}

const onEnter = (press: () => void) => (event: KeyboardEvent) => {
  const { key, target, nativeEvent, defaultPrevented } = event;
  const hasOwnUse = target instanceof Element && target.matches('textarea, select, button, [type=color]');
  if (key !== 'Enter' || nativeEvent.isComposing || defaultPrevented || hasOwnUse) return;
  event.preventDefault();
  press();
};
