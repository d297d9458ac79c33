import { memo } from 'react';
import type { FolderItem } from '../../shared/pageWire';
import { cn } from '../kit/cn';
import { FileIcon } from '../kit/fileIcons/FileIcon';
import { LongName } from '../kit/text/LongName';
import { formatBytes } from '../kit/text/text';

export const ROW_HEIGHT = 28;

/** Columns of the list and of the sort buttons above it. Both leave 18 pixels free on the right. */
export const COLUMNS = 'grid grid-cols-[minmax(0,1fr)_72px_152px] gap-3 pl-2';

/**
 * Number of characters at the end of a long name that are always visible. They contain the revision and the
 * extension.
 */
const TAIL = 14;

const dates = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

export interface FolderRowProps {
  readonly id: string;
  readonly item: FolderItem;
  readonly row: number;
  readonly count: number;
  readonly selected: boolean;
  readonly disabled: boolean;
  onClick(row: number, event: { ctrlKey: boolean; metaKey: boolean; shiftKey: boolean }): void;
  onDoubleClick(row: number): void;
}

export function FolderRow(props: FolderRowProps) {
  const { id, item, row, count, selected, disabled, onClick, onDoubleClick } = props;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list handles the keys for all of its rows.
    <div
      id={id}
      role="option"
      tabIndex={-1}
      aria-label={item.name}
      aria-selected={selected}
      aria-disabled={disabled || undefined}
      aria-setsize={count}
      aria-posinset={row + 1}
      title={item.name}
      style={{ top: row * ROW_HEIGHT, height: ROW_HEIGHT }}
      className={cn(
        COLUMNS,
        // A scrollbar takes its width from these 18 pixels, so that the columns stay in line with the sort
        // buttons.
        'pr-[calc(100%-100cqw+18px)]',
        'pointer-events-auto absolute inset-x-0 items-center rounded-sm',
        disabled ? 'opacity-45' : 'hover:bg-hover',
        selected &&
          'bg-selected hover:bg-selected group-focus/list:bg-accent-soft group-focus/list:hover:bg-accent-soft',
      )}
      onClick={(event) => onClick(row, event)}
      onDoubleClick={() => onDoubleClick(row)}
    >
      <RowCells item={item} />
    </div>
  );
}

const RowCells = memo(function RowCells({ item }: { readonly item: FolderItem }) {
  const { name, kind, size, mtimeMs } = item;
  return (
    <>
      <span className="flex min-w-0 items-center gap-2">
        <FileIcon filename={name} attachmentKind={kind} />
        <LongName name={name} tail={TAIL} />
      </span>
      <span className="text-right text-ink-3 text-sm tabular-nums">
        {kind === 'file' && size !== null && formatBytes(size)}
      </span>
      <span className="truncate text-ink-3 text-sm tabular-nums">{mtimeMs > 0 && dates.format(mtimeMs)}</span>
    </>
  );
});
