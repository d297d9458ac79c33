import { tableText } from './copiedTable';
import { columnCountOf, type TableTexts } from './rows';

export interface TableCellRange {
  /** Selected rows as lines with tabs between the cells, or the selected part of a single cell. */
  readonly text: string;
  /** Whether the selection covers the whole table, as after Ctrl+A. */
  readonly isWhole: boolean;
  /** Whether only a part of a single cell is selected. */
  readonly isWithinCell: boolean;
  /** Number of the first row. */
  readonly r1: number;
  readonly r2: number;
  /** Index of the first column. */
  readonly c1: number;
  readonly c2: number;
}

/**
 * Returns the cells that a selection touches. The text covers whole cells, unless the selection lies within a
 * single one. It comes from the rows, because only the cells in view are in the page.
 */
export function tableCellRange(
  range: Range,
  root: Element | null,
  text: string,
  { header, rows, startIndex }: TableTexts,
): TableCellRange | null {
  const table = root?.querySelector('table');
  if (!table || rows.length === 0) return null;
  const cells = [...table.querySelectorAll<HTMLElement>('td[data-c]')].filter((cell) => touches(range, cell));
  const touched = cells.map(({ dataset }) => ({ r: Number(dataset.r), c: Number(dataset.c) }));
  const start = touched[0];
  const end = touched.at(-1);
  if (!start || !end) return null;
  const isWhole = contains(range, table);
  if (touched.length === 1 && !isWhole) {
    const isWithinCell = text.trim() !== cells[0]?.textContent.trim();
    // A very long text is drawn only in part.
    const all = isWithinCell ? text : (rows[start.r - startIndex]?.[start.c] ?? text);
    return { text: all, isWhole, isWithinCell, r1: start.r, r2: end.r, c1: start.c, c2: end.c };
  }

  const r1 = isWhole ? startIndex : start.r;
  const r2 = isWhole ? startIndex + rows.length - 1 : end.r;
  // A selection across rows runs from the first cell to the end of its row and from the beginning of the last
  // row, so all columns count.
  const [c1, c2] = r1 === r2 && !isWhole ? [start.c, end.c] : [0, columnCountOf(header, rows) - 1];
  const lines = rows
    .slice(r1 - startIndex, r2 - startIndex + 1)
    .map((row) => Array.from({ length: c2 - c1 + 1 }, (_, at) => row[c1 + at] ?? ''));
  return { text: tableText(lines), isWhole, isWithinCell: false, r1, r2, c1, c2 };
}

function contains(range: Range, node: Node): boolean {
  return range.comparePoint(node, 0) === 0 && range.comparePoint(node, node.childNodes.length) === 0;
}

/**
 * Whether the selection contains any text of the cell. A triple click extends the selection to the start of
 * the next cell, which doesn't count.
 */
function touches(range: Range, cell: HTMLElement): boolean {
  if (!range.intersectsNode(cell)) return false;
  const within = document.createRange();
  within.selectNodeContents(cell);
  if (range.compareBoundaryPoints(Range.START_TO_START, within) > 0)
    within.setStart(range.startContainer, range.startOffset);
  if (range.compareBoundaryPoints(Range.END_TO_END, within) < 0)
    within.setEnd(range.endContainer, range.endOffset);
  return cell.textContent === '' || within.toString() !== '';
}
