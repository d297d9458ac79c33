import { type ClipboardEvent, useRef } from 'react';
import { toast } from 'sonner';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { SelectionToChat } from '../kit/selection/SelectionToChat';
import { useScrollPlace } from '../kit/useScrollPlace';
import { type CellValues, tableHtml, tableText } from './copiedTable';
import { copyWholeTable } from './copyWholeTable';
import { DataTable } from './DataTable';
import type { TableTexts } from './rows';
import { type TableCellRange, tableCellRange } from './tableCellRange';

export interface SelectableTableProps extends TableTexts {
  readonly tab: DocumentTab;
  /** Name of the page or sheet. Each one has its own scroll position. */
  readonly part: string;
  readonly footer: string;
  readonly locate: (cells: TableCellRange) => string;
  /** Exact values of the cells, which a spreadsheet program receives besides the shown texts. */
  readonly values?: CellValues;
  /** Whether the header is a row of the table, and copied with all others. */
  readonly hasHeaderRow?: boolean;
  /** Notice for a copy of all shown cells, if the table has more than these. */
  readonly cutNotice: string | null;
  /** Loads the whole table as text, or null if it is too large for the clipboard. */
  readonly loadWhole?: () => Promise<string | null>;
}

/** Shows a table whose cells can be copied and sent to the chat. */
export function SelectableTable({
  tab,
  part,
  locate,
  values,
  hasHeaderRow,
  cutNotice,
  loadWhole,
  ...table
}: SelectableTableProps) {
  const root = useRef<HTMLDivElement>(null);
  useScrollPlace(root, tab.id, part);
  const { header, rows, startIndex } = table;
  const cellsOf = (range: Range) =>
    tableCellRange(range, root.current, String(document.getSelection()), table);

  const copy = (event: ClipboardEvent) => {
    const selection = document.getSelection();
    const cells = selection?.rangeCount ? cellsOf(selection.getRangeAt(0)) : null;
    if (!cells) return;
    event.preventDefault();
    const { text, isWhole, isWithinCell, r1, r2, c1, c2 } = cells;
    const withHeader = isWhole && hasHeaderRow ? `${tableText([header])}\n${text}` : text;
    event.clipboardData.setData('text/plain', withHeader);
    if (values && !isWithinCell) {
      const lines = { firstRow: r1 - startIndex, lastRow: r2 - startIndex };
      const html = tableHtml(rows, values, { ...lines, firstColumn: c1, lastColumn: c2 });
      event.clipboardData.setData('text/html', html);
    }
    if (!isWhole || cutNotice === null) return;
    if (loadWhole) void copyWholeTable(loadWhole, cutNotice);
    else toast.message(cutNotice);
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
