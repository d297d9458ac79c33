import { isFileAttachment } from '../../client/session/composer/attachments';
import { AttachmentChip } from '../attachments/AttachmentChip';
import { openAttachment } from '../attachments/openAttachment';
import type { ComposerProps } from './composerProps';

export interface ComposerAttachmentsProps extends Pick<ComposerProps, 'attachments'> {
  /** Paths of the files that are already shown inside the text. */
  readonly inText: readonly string[];
  readonly onRemove: (id: string) => void;
}

export function ComposerAttachments({ attachments, inText, onRemove }: ComposerAttachmentsProps) {
  const shown = attachments.filter(
    (attachment) => !isFileAttachment(attachment) || !inText.includes(attachment.local_path),
  );
  if (shown.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-1.5 px-2.5 pt-2.5">
      {shown.map((attachment) => (
        <AttachmentChip
          key={attachment.id}
          compact
          attachment={attachment}
          onOpen={() => openAttachment(attachment)}
          onRemove={() => onRemove(attachment.id)}
        />
      ))}
    </div>
  );
}
