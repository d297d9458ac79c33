import { memo, type ReactNode } from 'react';
import { cn } from '../../kit/cn';
import { contentLanguage } from '../../kit/text/contentLanguage';
import type { PlacedColumn } from './columns';
import type { Row } from './rows';

export const ROW_HEIGHT = 26;
/**
 * Maximum number of characters drawn in a cell. The browser would lay out every letter of a very long text,
 * visible or not.
 */
const DRAWN_CHARS = 1000;
/** Number of characters that fit into the widest column, even if all of them are wide. */
const FITTING_CHARS = 30;

export const CELL = 'absolute inset-y-0 truncate border-r px-2.5 text-left leading-6.5';

/** Marks the corner of a cell that has a note. */
const NOTED =
  'after:absolute after:top-0 after:right-0 after:size-2 after:bg-warning after:[clip-path:polygon(0_0,100%_0,100%_100%)]';

/** Returns the class that aligns numbers, amounts and dates at the right, as spreadsheets do. */
export const alignmentOf = (text = ''): string | false =>
  /\d/.test(text) && !/\p{L}/u.test(text) && 'text-right';

/** Returns the note of a cell after its whole text, if the column may cut it off. */
const tooltipOf = (text: string, note = '') =>
  [text.length > FITTING_CHARS ? text : '', note].filter(Boolean).join('\n\n') || undefined;

export interface TableRowProps {
  readonly row: Row;
  readonly number: number;
  readonly top: number;
  readonly columns: readonly PlacedColumn[];
  /** Notes of the row's cells, keyed by the indexes of their columns. */
  readonly notes?: ReadonlyMap<number, string> | undefined;
  readonly isHidden?: boolean | undefined;
  /** Whether the only text of the row continues over the empty cells after it. */
  readonly isTitle: boolean;
  readonly hiddenColumns?: ReadonlySet<number> | undefined;
  readonly numberWidth: number;
  /** Indexes of the first and the last column whose cells are marked as selected. */
  readonly firstMarked?: number;
  readonly lastMarked?: number;
}

export const TableRow = memo(function TableRow({
  row,
  number,
  top,
  columns,
  notes,
  isHidden,
  isTitle,
  hiddenColumns,
  numberWidth,
  firstMarked = 0,
  lastMarked = -1,
}: TableRowProps) {
  const title = isTitle ? row.findIndex(Boolean) : -1;
  return (
    <tr
      aria-rowindex={number}
      className="absolute block w-full border-b hover:bg-hover"
      style={{ top, height: ROW_HEIGHT }}
    >
      <RowNumber width={numberWidth}>{number}</RowNumber>
      {columns.map(({ index, style }) => {
        const text = row[index] ?? '';
        const isCovered = title >= 0 && index > title;
        return (
          <td
            key={index}
            data-r={number}
            data-c={index}
            title={tooltipOf(text, notes?.get(index))}
            {...contentLanguage}
            className={cn(
              CELL,
              notes?.has(index) && NOTED,
              (isHidden || hiddenColumns?.has(index)) && 'text-ink-3',
              'selectable',
              index !== title && alignmentOf(text),
              !isCovered && index >= firstMarked && index <= lastMarked && 'bg-accent-soft',
              (isCovered || index === title) && 'border-transparent',
              // The mouse must reach the text of the title, and the notes of empty cells beside it.
              isCovered && !notes?.has(index) && 'pointer-events-none',
            )}
            style={index === title ? { left: style.left, right: 0 } : style}
          >
            {text.length > DRAWN_CHARS ? `${text.slice(0, DRAWN_CHARS)}…` : text}
          </td>
        );
      })}
    </tr>
  );
});

/** Shows the number of a row. It stays at the left edge while the cells scroll below it. */
export function RowNumber({ width, children }: { readonly width: number; readonly children: ReactNode }) {
  return (
    <th
      scope="row"
      className="sticky left-0 z-1 block h-full border-r bg-surface px-2 text-right font-normal text-ink-3 leading-6.5"
      style={{ width }}
    >
      {children}
    </th>
  );
}
