import { useRef } from 'react';
import { ConfirmActionDialog } from '../../../kit/dialogs/ConfirmActionDialog';
import { baseName } from '../../files/paths';
import { trashPlaceName } from '../../files/platformTexts';
import { tabsUnder } from '../../tabs/EditorTabsStore';

export interface TrashQuestionProps {
  /** Path to delete, or null while the dialog is closed. */
  readonly path: string | null;
  readonly onClose: () => void;
  readonly onTrash: (path: string) => Promise<void>;
  /** Moves the focus to the explorer, because the document that had it may be closed. */
  readonly focusExplorer: () => void;
}

/** Asks for confirmation before deleting files that are open in tabs. */
export function TrashQuestion({ path, onClose, onTrash, focusExplorer }: TrashQuestionProps) {
  // The content stays visible while the dialog fades out.
  const last = useRef({ path: '', titles: [] as readonly string[] });
  const tabs = path === null ? [] : tabsUnder(path);
  if (path !== null && tabs.length > 0) last.current = { path, titles: tabs.map(({ title }) => title) };
  const { titles } = last.current;
  return (
    <ConfirmActionDialog
      open={path !== null}
      onOpenChange={(open) => !open && onClose()}
      title={`Move ${baseName(last.current.path)} to the ${trashPlaceName()}?`}
      description={
        titles.length === 1
          ? `${titles[0]} is open. Its tab will close.`
          : `${titles.length} open documents will close.`
      }
      confirmLabel={`Move to ${trashPlaceName()}`}
      destructive
      onConfirm={() => (path === null ? undefined : onTrash(path))}
      onCloseAutoFocus={(event) => {
        if (tabsUnder(last.current.path).length > 0) return;
        event.preventDefault();
        focusExplorer();
      }}
    />
  );
}
