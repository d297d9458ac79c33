import { ToolbarSpacer } from '../../../kit/controls/toolbar';
import { ApprovalModeButton } from '../pickers/ApprovalModeButton';
import { ModelPicker } from '../pickers/ModelPicker';
import { AttachButton, type AttachButtonProps } from './AttachButton';
import type { ComposerProps } from './composerProps';
import { DictateButton, type DictateButtonProps } from './DictateButton';
import { SendButton } from './SendButton';

export type ComposerToolbarProps = ComposerProps & AttachButtonProps & DictateButtonProps;

/** The buttons below the text. */
export function ComposerToolbar(props: ComposerToolbarProps) {
  return (
    <div className="flex items-center gap-1 p-1.5">
      <AttachButton {...props} />
      <ApprovalModeButton {...props} />
      <ToolbarSpacer />
      <ModelPicker {...props} />
      <DictateButton {...props} />
      <SendButton {...props} />
    </div>
  );
}
