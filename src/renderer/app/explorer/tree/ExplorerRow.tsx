import { ChevronRight } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { isPlaceholderFile } from '../../../../shared/newFileTypes';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { TreeEntryIcon } from './TreeEntryIcon';
import { placeOfRow, TreeIndent } from './TreeIndent';

export interface ExplorerRowProps {
  readonly id: string;
  readonly row: number;
  readonly depth: number;
  readonly entry: ExplorerEntry;
  readonly expanded: boolean;
  readonly selected: boolean;
  /** Whether a dragged item would be dropped into this folder. */
  readonly isTarget: boolean;
  readonly flashing: boolean;
  /** Replaces the name while it is being edited. */
  readonly nameInput: ReactNode;
}

/** Memoized, so that a row only renders again when one of its own values changes. */
export const ExplorerRow = memo(function ExplorerRow(props: ExplorerRowProps) {
  const { id, row, depth, entry, expanded, selected, isTarget, flashing, nameInput } = props;
  const isFolder = entry.kind === 'folder';
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the tree has the focus, because rows come and go
    <div
      id={id}
      role="treeitem"
      aria-level={depth + 1}
      aria-selected={selected}
      aria-expanded={isFolder ? expanded : undefined}
      title={entry.symlink ? `${entry.name} (link)` : entry.name}
      style={placeOfRow(row, depth)}
      className={cn(
        'absolute inset-x-1 flex items-center gap-1 rounded-sm pr-2 text-ink-2 contain-strict hover:bg-hover',
        selected &&
          'bg-selected text-ink hover:bg-selected group-focus/tree:bg-accent-soft group-focus/tree:hover:bg-accent-soft',
        isTarget && 'bg-accent-soft text-ink outline outline-accent -outline-offset-1 hover:bg-accent-soft',
        flashing && 'animate-flash',
      )}
      draggable={!nameInput}
    >
      <TreeIndent depth={depth} />
      <span className="w-3.5 shrink-0">
        {isFolder && (
          <ChevronRight aria-hidden="true" className={cn('size-3.5 text-ink-3', expanded && 'rotate-90')} />
        )}
      </span>
      <TreeEntryIcon name={entry.name} kind={entry.kind} open={expanded} />
      {nameInput || (
        <span {...contentLanguage} className="ml-0.5 truncate">
          {entry.name}
        </span>
      )}
      {!nameInput && isPlaceholderFile(entry) && <PlaceholderBadge />}
    </div>
  );
});

function PlaceholderBadge() {
  return (
    <span
      title="Empty placeholder file. The real content comes from the host application."
      className="ml-auto shrink-0 rounded-xs border px-1 text-2xs text-ink-3"
    >
      placeholder
    </span>
  );
}
