import { Boxes, CircleAlert, TextQuote, X } from 'lucide-react';
import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { BusyRing } from '../../../kit/BusyRing';
import { cn } from '../../../kit/cn';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { formatBytes, middleEllipsis } from '../../../kit/text';
import type { ComposerAttachment } from '../../client/sessionTypes';

/** The look of a file or a command that stands in a text. */
export const TEXT_CHIP =
  'inline-flex items-center gap-1 rounded-sm bg-hover px-1.5 align-bottom text-base leading-5.5 [&_svg]:size-3.5';

const NAME_CHARACTERS = 30;

type Attachment = Pick<MessageAttachment, 'name' | 'local_path' | 'kind' | 'size'> &
  Partial<Pick<ComposerAttachment, 'status' | 'error' | 'preview'>>;

export interface AttachmentChipProps {
  readonly attachment: Attachment;
  readonly onOpen: () => void;
  readonly onRemove?: () => void;
}

export function AttachmentChip({ attachment, onOpen, onRemove }: AttachmentChipProps) {
  const { name, status, error } = attachment;
  const remark = remarkOf(attachment);
  return (
    <div
      className={cn(
        'group/chip relative flex max-w-full items-center rounded-md border bg-surface text-sm',
        status === 'error' ? 'border-danger' : 'border-line',
      )}
    >
      <button
        type="button"
        title={error ?? attachment.local_path}
        className="flex h-7 min-w-0 items-center gap-1.5 rounded-md px-2 hover:bg-hover"
        onClick={onOpen}
      >
        <ChipIcon attachment={attachment} />
        <span className="truncate text-ink">{middleEllipsis(name, NAME_CHARACTERS)}</span>
        {remark && (
          <span className={cn('shrink-0', status === 'error' ? 'text-danger' : 'text-ink-3')}>{remark}</span>
        )}
      </button>
      {onRemove && (
        <button
          type="button"
          aria-label="Remove attachment"
          className="mr-1 grid size-5 shrink-0 place-items-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink"
          onMouseDown={(event) => event.preventDefault()}
          onClick={onRemove}
        >
          <X className="size-3" />
        </button>
      )}
    </div>
  );
}

function remarkOf({ status, kind, size }: Attachment): string {
  if (status === 'error') return 'Failed';
  if (status === 'uploading') return kind === 'folder' ? 'Indexing…' : 'Uploading…';
  return kind === 'folder' ? '' : formatBytes(size);
}

function ChipIcon({ attachment: { kind, name, status, preview } }: Pick<AttachmentChipProps, 'attachment'>) {
  if (status === 'uploading') return <BusyRing className="size-3.5 border-[1.5px]" />;
  if (status === 'error') return <CircleAlert className="size-3.5 shrink-0 text-danger" />;
  if (preview) return <img src={preview} alt="" className="size-5 shrink-0 rounded-xs object-cover" />;
  if (kind === 'excerpt') return <TextQuote className="size-3.5 shrink-0 text-ink-3" />;
  if (kind === 'elements') return <Boxes className="size-3.5 shrink-0 text-ink-3" />;
  return <FileIcon filename={name} attachmentKind={kind} />;
}
