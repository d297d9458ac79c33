import { Boxes, CircleAlert, TextQuote, X } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../../kit/cn';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import {
  attachmentSubtitle,
  attachmentTitle,
  attachmentTooltip,
  type ShownAttachment,
} from './attachmentTexts';

export interface AttachmentChipProps {
  readonly attachment: ShownAttachment;
  readonly onOpen: () => void;
  readonly onRemove?: () => void;
  readonly compact?: boolean;
}

export function AttachmentChip({ attachment, onOpen, onRemove, compact = false }: AttachmentChipProps) {
  const { name, kind, status, preview } = attachment;
  /** The preview that the browser could not decode, such as that of a damaged file. */
  const [unreadable, setUnreadable] = useState<string>();
  const isPicture = kind === 'image' && preview !== undefined && preview !== unreadable;
  const failed = status === 'error';
  return (
    <div className="group/chip relative max-w-full">
      <button
        type="button"
        aria-label={name}
        title={isPicture && !failed ? name : attachmentTooltip(attachment)}
        className={cn(
          'flex max-w-full items-center overflow-hidden rounded-lg border bg-surface text-left transition-colors hover:bg-hover',
          failed && 'border-danger',
          isPicture ? 'justify-center' : 'gap-2 pr-2.5 pl-2',
          isPicture && (compact ? 'size-10' : 'size-16'),
          !isPicture && (compact ? 'h-10' : 'h-12'),
        )}
        onClick={onOpen}
      >
        {isPicture ? (
          <Thumbnail src={preview} status={status} onError={() => setUnreadable(preview)} />
        ) : (
          <>
            <ChipIcon attachment={attachment} />
            <span className="min-w-0">
              <span {...contentLanguage} className="block truncate text-ink text-sm">
                {attachmentTitle(attachment)}
              </span>
              <span className={cn('block truncate text-xs', failed ? 'text-danger' : 'text-ink-3')}>
                {attachmentSubtitle(attachment)}
              </span>
            </span>
          </>
        )}
      </button>
      {onRemove && <AttachmentRemoveButton onClick={onRemove} />}
    </div>
  );
}

interface ThumbnailProps {
  readonly src: string;
  readonly status: ShownAttachment['status'];
  readonly onError: () => void;
}

function Thumbnail({ src, status, onError }: ThumbnailProps) {
  const veil = 'absolute inset-0 grid place-items-center rounded-lg bg-surface/70';
  return (
    <>
      <img src={src} alt="" className="size-full object-cover" onError={onError} />
      {status === 'uploading' && (
        <span className={veil}>
          <BusyRing className="size-4 border-[1.5px]" />
        </span>
      )}
      {status === 'error' && (
        <span className={veil}>
          <CircleAlert className="size-4 text-danger" />
        </span>
      )}
    </>
  );
}

function ChipIcon({ attachment: { kind, name, ext, status } }: Pick<AttachmentChipProps, 'attachment'>) {
  if (status === 'uploading') return <BusyRing className="size-4 shrink-0 border-[1.5px]" />;
  if (status === 'error') return <CircleAlert className="size-4 shrink-0 text-danger" />;
  if (kind === 'excerpt') return <TextQuote className="size-4 shrink-0 text-ink-3" />;
  if (kind === 'elements') return <Boxes className="size-4 shrink-0 text-ink-3" />;
  return <FileIcon filename={name} ext={ext} attachmentKind={kind} className="size-5" />;
}

/** Removes an attachment. Visible at the corner of a chip while the pointer or the focus is there. */
function AttachmentRemoveButton({ onClick }: { readonly onClick: () => void }) {
  return (
    <button
      type="button"
      aria-label="Remove attachment"
      className="-top-1.5 -right-1.5 absolute grid size-5 place-items-center rounded-full border bg-raised text-ink-2 opacity-0 shadow-sm transition-opacity hover:text-ink focus-visible:opacity-100 group-hover/chip:opacity-100"
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      <X className="size-3" />
    </button>
  );
}
