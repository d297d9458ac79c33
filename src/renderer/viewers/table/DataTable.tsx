import { type MouseEvent, type Ref, useImperativeHandle, useMemo } from 'react';
import { useVisibleRows } from '../../app/layout/useVisibleRows';
import { cn } from '../../kit/cn';
import { useSelectAll } from '../kit/selection/useSelectAll';
import { useTabFocus } from '../kit/useTabFocus';
import { columnEdges, inOrder, useColumnsInView } from './columns';
import type { Row, TableTexts } from './rows';
import { alignmentOf, CELL, ROW_HEIGHT, RowNumber, TableRow } from './TableRow';
import { useTableSelection } from './useTableSelection';

export interface DataTableProps extends TableTexts {
  readonly label: string;
  readonly footer: string;
  /** Receives the scrolling element. */
  readonly rootRef: Ref<HTMLDivElement>;
}

const NO_TEXTS: Row = [];

/** Shows rows of text below their header. Only the cells in view are in the page. */
export function DataTable({
  label,
  header,
  rows,
  startIndex,
  notes,
  hidden,
  titleCount = 0,
  footer,
  rootRef,
}: DataTableProps) {
  const { ref, first, end } = useVisibleRows(rows.length, ROW_HEIGHT);
  useImperativeHandle(rootRef, () => ref.current as HTMLDivElement, [ref]);
  const numberWidth = 24 + 8 * String(startIndex + rows.length).length;
  const edges = useMemo(
    () => columnEdges(numberWidth, header, rows, titleCount),
    [numberWidth, header, rows, titleCount],
  );
  useSelectAll(ref);
  useTabFocus(ref);
  const { heldRows, heldColumns, marked } = useTableSelection(ref);
  // A title is still in view when its own narrow column no longer is.
  const drawnColumns = useMemo(() => {
    const titles = rows.slice(0, titleCount);
    return [
      ...heldColumns,
      ...titles.flatMap((row) => row.flatMap((text, column) => (text ? [column] : []))),
    ];
  }, [heldColumns, rows, titleCount]);
  const columns = useColumnsInView(ref, edges, drawnColumns);
  const heldIndexes = heldRows.map((number) => number - startIndex);
  return (
    <>
      <section
        ref={ref}
        aria-label={label}
        className={cn(
          'focus-inset min-h-0 flex-1 overflow-auto text-sm tabular-nums',
          marked && 'selection:bg-transparent',
        )}
        onMouseDown={endSelection}
      >
        <table
          aria-rowcount={rows.length}
          className="relative block min-w-full"
          style={{ width: edges.at(-1) }}
        >
          {header.length > 0 && (
            <thead className="sticky top-0 z-2 block border-b bg-surface">
              <tr className="relative block" style={{ height: ROW_HEIGHT }}>
                <RowNumber width={numberWidth}>#</RowNumber>
                {columns.map(({ index, style }) => (
                  <th
                    key={index}
                    scope="col"
                    title={header[index]}
                    className={cn(CELL, 'font-medium', alignmentOf(rows[0]?.[index]))}
                    style={style}
                  >
                    {header[index]}
                  </th>
                ))}
              </tr>
            </thead>
          )}
          <tbody className="relative block" style={{ height: ROW_HEIGHT * rows.length }}>
            {inOrder(first, end, heldIndexes).map((at) => (
              <TableRow
                key={at}
                row={rows[at] ?? NO_TEXTS}
                number={startIndex + at}
                top={at * ROW_HEIGHT}
                columns={columns}
                notes={notes?.get(startIndex + at)}
                isTitle={at < titleCount}
                isHidden={hidden?.rows.has(startIndex + at)}
                hiddenColumns={hidden?.columns}
                numberWidth={numberWidth}
                {...(marked &&
                  startIndex + at >= marked.r1 &&
                  startIndex + at <= marked.r2 && { firstMarked: marked.c1, lastMarked: marked.c2 })}
              />
            ))}
            {rows.length === 0 && (
              <tr className="block">
                <td className="block p-6 text-center text-ink-3">No rows</td>
              </tr>
            )}
          </tbody>
        </table>
      </section>
      <div className="shrink-0 border-t px-3 py-1 text-ink-3 text-sm tabular-nums">{footer}</div>
    </>
  );
}

/** Ends the selection before a new one begins. The browser would drag the selected text instead. */
function endSelection({ button, shiftKey, target }: MouseEvent): void {
  const isOnCell = target instanceof Element && target.closest('td') !== null;
  if (button === 0 && !shiftKey && isOnCell) document.getSelection()?.removeAllRanges();
}
