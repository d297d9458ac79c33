import { Plus } from 'lucide-react';
import type { PickedFile } from '../../../../shared/records/files';
import { ExplorerStore } from '../../../app/explorer/ExplorerStore';
import { ToolbarIconButton } from '../../../kit/toolbar';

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
    <ToolbarIconButton
      aria-label={LABEL}
      title={LABEL}
      disabled={disabled}
      // The text keeps its focus and its caret.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => void pick()}
    >
      <Plus />
    </ToolbarIconButton>
  );
}
