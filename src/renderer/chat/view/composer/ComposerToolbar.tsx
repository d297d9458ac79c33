import { ToolbarSpacer } from '../../../kit/toolbar';
import { AttachButton, type AttachButtonProps } from './AttachButton';
import type { ComposerProps } from './composerProps';
import { SendButton } from './SendButton';

export type ComposerToolbarProps = ComposerProps & AttachButtonProps;

/** What stands under the text, from left to right. */
export function ComposerToolbar(props: ComposerToolbarProps) {
  return (
    <div className="flex items-center gap-1 p-1.5">
      <AttachButton {...props} />
      <ToolbarSpacer />
      <SendButton {...props} />
    </div>
  );
}
