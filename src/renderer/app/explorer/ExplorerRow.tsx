import { ChevronRight } from 'lucide-react';
import { memo } from 'react';
import type { ExplorerEntry } from '../../../shared/records/files';
import { cn } from '../../kit/cn';
import { FileIcon, FolderIcon } from '../../kit/fileIcons/FileIcon';
import { indentOf, ROW_HEIGHT, TreeIndent } from './TreeIndent';

export interface ExplorerRowProps {
  readonly id: string;
  readonly row: number;
  readonly depth: number;
  readonly entry: ExplorerEntry;
  readonly expanded: boolean;
  readonly selected: boolean;
  onPick(entry: ExplorerEntry): void;
}

/** Drawn again only when one of its own values changes. */
export const ExplorerRow = memo(function ExplorerRow(props: ExplorerRowProps) {
  const { id, row, depth, entry, expanded, selected, onPick } = props;
  const isFolder = entry.kind === 'folder';
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree takes the keys for all of its rows
    <div
      id={id}
      role="treeitem"
      tabIndex={-1}
      aria-level={depth + 1}
      aria-selected={selected}
      aria-expanded={isFolder ? expanded : undefined}
      title={entry.symlink ? `${entry.name} (link)` : entry.name}
      style={{ top: row * ROW_HEIGHT, height: ROW_HEIGHT, paddingLeft: indentOf(depth) }}
      className={cn(
        'absolute inset-x-1 flex items-center gap-1 rounded-sm pr-2 text-ink-2 hover:bg-hover',
        selected && 'bg-selected text-ink hover:bg-selected group-focus/tree:bg-accent-soft',
      )}
      onClick={() => onPick(entry)}
    >
      <TreeIndent depth={depth} />
      <ChevronRight
        aria-hidden="true"
        className={cn(
          'size-3.5 shrink-0 text-ink-3 transition-transform',
          expanded && 'rotate-90',
          !isFolder && 'invisible',
        )}
      />
      {entry.kind === 'folder' ? (
        <FolderIcon open={expanded} className="text-ink-3" />
      ) : (
        <FileIcon filename={entry.name} />
      )}
      <span className="ml-0.5 truncate">{entry.name}</span>
    </div>
  );
});
