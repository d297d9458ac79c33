import { useState } from 'react';
import type { UserCommand } from '../../../../shared/records/commands';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ConfirmActionDialog } from '../../../kit/dialogs/ConfirmActionDialog';
import { reporting } from '../../backend/reporting';
import { UserCommandsStore } from '../UserCommandsStore';

export interface DeleteCommandButtonProps {
  readonly command: UserCommand;
  readonly onDeleted: () => void;
}

export function DeleteCommandButton({ command: { id, title }, onDeleted }: DeleteCommandButtonProps) {
  const [asking, setAsking] = useState(false);
  return (
    <>
      <GlassButton
        size="sm"
        variant="ghost"
        className="text-danger not-disabled:hover:text-danger"
        onClick={() => setAsking(true)}
      >
        Delete
      </GlassButton>
      <ConfirmActionDialog
        open={asking}
        onOpenChange={setAsking}
        title={`Delete /${id}?`}
        description={`“${title}” is removed from this computer and turned off in every chat. This cannot be undone.`}
        confirmLabel="Delete"
        destructive
        onConfirm={() => reporting(UserCommandsStore.getState().remove(id).then(onDeleted))}
      />
    </>
  );
}
