import { X } from 'lucide-react';
import type { CommandFile } from '../../../../shared/records/commands';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { formatBytes } from '../../../kit/text/text';
import { openInApp } from '../../files/OpenInAppButton';

export interface AttachedFileChipProps {
  readonly file: CommandFile;
  /** Whether the file no longer exists at its path. */
  readonly missing: boolean;
  readonly onRemove: () => void;
}

export function AttachedFileChip({ file, missing, onRemove }: AttachedFileChipProps) {
  const { name, local_path, size } = file;
  return (
    <div className="flex items-center gap-2.5 rounded-lg border bg-surface py-1.5 pr-1.5 pl-2.5">
      <FileIcon filename={name} className="size-5" />
      <div className="min-w-0 flex-1">
        <button
          type="button"
          title="Open"
          disabled={missing}
          className="block max-w-full truncate rounded-xs leading-4 not-disabled:hover:underline disabled:text-ink-3"
          onClick={() => void openInApp(local_path)}
        >
          {name}
        </button>
        <div title={local_path} className="truncate text-ink-3 text-xs">
          {local_path}
        </div>
      </div>
      {missing ? (
        <span className="text-sm text-warning">Not found</span>
      ) : (
        <span className="text-ink-3 text-sm tabular-nums">{formatBytes(size)}</span>
      )}
      <ToolbarIconButton aria-label={`Remove ${name}`} className="size-6" onClick={onRemove}>
        <X className="size-3.5" />
      </ToolbarIconButton>
    </div>
  );
}
