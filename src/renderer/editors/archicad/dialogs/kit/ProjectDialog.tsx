import type { KeyboardEvent, ReactNode } from 'react';
import { Dialog, DialogDescription } from '../../../../kit/dialogs/Dialog';
import { ArchicadDialog, DialogTitleBar } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';

export interface ProjectDialogProps {
  readonly title: string;
  readonly note: string;
  /** Must set the width. */
  readonly className: string;
  /** Called for Escape and for clicks beside the dialog. */
  readonly onLeave: () => void;
  /** Action of the main button. Enter triggers it unless the focused element uses Enter itself. */
  readonly onMain: () => void;
  readonly children: ReactNode;
}

/** Frame for dialogs about the whole project. */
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

/**
 * Returns a function that continues immediately, or asks first if there are changes that have not been sent
 * to Archicad.
 */
export function useDiscardQuestion(isChanged: boolean): (proceed: () => void) => void {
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
  /** Text shown if Archicad does not respond. */
  readonly missingText?: string;
}

/** Placeholder for data that is being read from Archicad. */
export function ReadState({ isMissing, missingText = 'Archicad did not answer.' }: ReadStateProps) {
  const text = `${missingText} It may be showing a dialog. Dolva keeps trying.`;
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
