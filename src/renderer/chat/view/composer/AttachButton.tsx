import { Plus } from 'lucide-react';
import type { PickedFile } from '../../../../shared/records/files';
import { ExplorerStore } from '../../../app/explorer/state/ExplorerStore';
import { MessageToolButton } from './MessageToolButton';

const LABEL = 'Attach files or folders';

export interface AttachButtonProps {
  readonly disabled?: boolean;
  readonly onAddFiles: (files: readonly PickedFile[]) => void;
}

export function AttachButton({ disabled, onAddFiles }: AttachButtonProps) {
  const pick = async () => {
    const defaultPath = ExplorerStore.getState().rootPath ?? undefined;
    onAddFiles(await dolva.dialogs.open({ mode: 'any', multi: true, title: LABEL, defaultPath }));
  };
  return (
    <MessageToolButton label={LABEL} disabled={disabled} onClick={() => void pick()}>
      <Plus />
    </MessageToolButton>
  );
}
