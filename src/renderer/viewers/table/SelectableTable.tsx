import { type ClipboardEvent, useRef } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { SelectionToChat } from '../kit/selection/SelectionToChat';
import { useScrollPlace } from '../kit/useScrollPlace';
import { DataTable } from './DataTable';
import type { TableTexts } from './rows';
import { type TableCellRange, tableCellRange } from './tableCellRange';

export interface SelectableTableProps extends TableTexts {
  readonly tab: DocumentTab;
  /** Name of the page or sheet. Each one has its own scroll position. */
  readonly part: string;
  readonly footer: string;
  readonly locate: (cells: TableCellRange) => string;
}

/** Shows a table whose cells can be copied and sent to the chat. */
export function SelectableTable({ tab, part, locate, ...table }: SelectableTableProps) {
  const root = useRef<HTMLDivElement>(null);
  useScrollPlace(root, tab.id, part);
  const cellsOf = (range: Range) =>
    tableCellRange(range, root.current, String(document.getSelection()), table);

  const copy = (event: ClipboardEvent) => {
    const selection = document.getSelection();
    const cells = selection?.rangeCount ? cellsOf(selection.getRangeAt(0)) : null;
    if (!cells) return;
    event.preventDefault();
    event.clipboardData.setData('text/plain', cells.text);
  };
  return (
    <div className="flex min-h-0 flex-1 flex-col" onCopy={copy}>
      <DataTable {...table} label={tab.title} rootRef={root} />
      <SelectionToChat
        containerRef={root}
        sourcePath={tab.src}
        sourceName={tab.title}
        readText={(range) => cellsOf(range)?.text ?? ''}
        locate={(range) => {
          const cells = cellsOf(range);
          return cells && locate(cells);
        }}
      />
    </div>
  );
}
