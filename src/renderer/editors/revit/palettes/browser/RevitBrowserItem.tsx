import { ChevronRight } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { cn } from '../../../../kit/cn';
import { contentLanguage } from '../../../../kit/text/contentLanguage';
import type { RevitBrowserNode } from './browserTree';

export interface RevitBrowserItemProps {
  readonly node: RevitBrowserNode;
  readonly depth: number;
  /** Ids of the expanded nodes. */
  readonly expanded: ReadonlySet<string>;
  /** Id of the row that receives the focus when the user presses Tab. */
  readonly focusable: string;
  readonly onFocus: (node: RevitBrowserNode) => void;
  readonly onToggle: (node: RevitBrowserNode) => void;
  readonly onOpen: (node: RevitBrowserNode) => void;
}

const INDENT = { first: 6, each: 14 };

/** A row of the tree, followed by its expanded children. */
export function RevitBrowserItem(props: RevitBrowserItemProps) {
  const { node, depth, expanded, onToggle, onOpen } = props;
  const { id, label, children, leaf, lazy, count = 0, sheet, bold = false } = node;
  const isBranch = children !== undefined || lazy === true;
  const isOpen = isBranch && expanded.has(id);
  const indent = INDENT.first + INDENT.each * depth;

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Enter') onOpen(node);
    else if (isBranch && event.key === (isOpen ? 'ArrowLeft' : 'ArrowRight')) onToggle(node);
    else return;
    event.preventDefault();
  }

  return (
    <>
      <div
        role="treeitem"
        tabIndex={props.focusable === id ? 0 : -1}
        aria-level={depth + 1}
        aria-selected={bold}
        {...(isBranch && { 'aria-expanded': isOpen })}
        title={hintOf(node)}
        className={cn(
          'focus-inset flex h-5.5 cursor-default select-none items-center gap-1 pr-2 hover:bg-hover',
          bold && 'font-semibold',
          leaf?.kind === 'other' && 'text-ink-3',
        )}
        style={{ paddingLeft: indent }}
        onFocus={() => props.onFocus(node)}
        onClick={() => isBranch && onToggle(node)}
        onDoubleClick={() => leaf && onOpen(node)}
        onKeyDown={onKeyDown}
      >
        <ChevronRight
          aria-hidden="true"
          className={cn(
            'size-3 shrink-0 text-ink-3 transition-transform',
            isOpen && 'rotate-90',
            (!isBranch || children?.length === 0) && 'invisible',
          )}
        />
        <span {...contentLanguage} className="truncate">
          {label}
        </span>
        {!isOpen && count > 0 && <span className="shrink-0 text-ink-3">{count}</span>}
        {sheet && <span className="shrink-0 font-normal text-ink-3">({sheet})</span>}
      </div>
      {isOpen &&
        (children && children.length > 0 ? (
          children.map((child) => (
            <RevitBrowserItem key={child.id} {...props} node={child} depth={depth + 1} />
          ))
        ) : (
          <p
            className="h-5.5 text-ink-3 italic leading-5.5"
            style={{ paddingLeft: indent + INDENT.each + 16 }}
          >
            {children ? 'None' : 'Reading…'}
          </p>
        ))}
    </>
  );
}

function hintOf({ label, leaf, sheet }: RevitBrowserNode): string {
  switch (leaf?.kind) {
    case undefined:
      return label;
    case 'other':
      return `${label} (coming soon)`;
    case 'image':
      return `Open ${label} as an image captured from Revit`;
    case 'view':
      return `Open ${label}${sheet ? ` (on sheet ${sheet})` : ''}`;
  }
}
