import type { ReactNode } from 'react';
import { CloseFooter } from '../../chrome/dialogKit';
import { ProjectDialog, type ProjectDialogProps, useCloseDialog, useDiscardQuestion } from './ProjectDialog';

export interface ManagerDialogProps extends Omit<ProjectDialogProps, 'onLeave'> {
  /** Something was typed in it that has not been applied. */
  readonly isChanged: boolean;
  readonly isSending: boolean;
  readonly children: ReactNode;
}

/** What is done in it goes to Archicad at once, each thing as a step of its own. */
export function ManagerDialog({ isChanged, isSending, children, ...rest }: ManagerDialogProps) {
  const close = useCloseDialog();
  const askFirst = useDiscardQuestion(isChanged);
  const leave = () => askFirst(close);
  return (
    <ProjectDialog {...rest} onLeave={leave}>
      <div inert={isSending} className="min-h-0 overflow-y-auto">
        {children}
      </div>
      <CloseFooter onClose={leave} />
    </ProjectDialog>
  );
}
