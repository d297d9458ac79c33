import { columnCountOf, type TableTexts } from './rows';

export interface TableCellRange {
  /** One line for each row, with tabs between the cells. */
  readonly text: string;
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
  const touched = [...table.querySelectorAll<HTMLElement>('td[data-c]')]
    .filter((cell) => touches(range, cell))
    .map(({ dataset }) => ({ r: Number(dataset.r), c: Number(dataset.c) }));
  const start = touched[0];
  const end = touched.at(-1);
  if (!start || !end) return null;
  if (touched.length === 1) return { text, r1: start.r, r2: end.r, c1: start.c, c2: end.c };

  const isWhole = contains(range, table);
  const r1 = isWhole ? startIndex : start.r;
  const r2 = isWhole ? startIndex + rows.length - 1 : end.r;
  // A selection across rows runs from the first cell to the end of its row and from the beginning of the last
  // row, so all columns count.
  const [c1, c2] = r1 === r2 && !isWhole ? [start.c, end.c] : [0, columnCountOf(header, rows) - 1];
  const lines = rows
    .slice(r1 - startIndex, r2 - startIndex + 1)
    .map((row) => Array.from({ length: c2 - c1 + 1 }, (_, at) => (row[c1 + at] ?? '').trim()).join('\t'));
  return { text: lines.join('\n'), r1, r2, c1, c2 };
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
