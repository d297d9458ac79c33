import { columnCountOf, type TableTexts } from './rows';

export interface TableCellRange {
  /** A line for each row, its cells parted by tabs. */
  readonly text: string;
  /** First and last row number. */
  readonly r1: number;
  readonly r2: number;
  /** First and last column, from 0. */
  readonly c1: number;
  readonly c2: number;
}

/**
 * The cells that a selection touches, whole, unless it lies within one. Only those in view are in the page, so
 * their texts come from the rows.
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
  // From one row to another a selection runs over the end of the first and the beginning of the last.
  const [c1, c2] = r1 === r2 && !isWhole ? [start.c, end.c] : [0, columnCountOf(header, rows) - 1];
  const lines = rows
    .slice(r1 - startIndex, r2 - startIndex + 1)
    .map((row) => Array.from({ length: c2 - c1 + 1 }, (_, at) => (row[c1 + at] ?? '').trim()).join('\t'));
  return { text: lines.join('\n'), r1, r2, c1, c2 };
}

function contains(range: Range, node: Node): boolean {
  return range.comparePoint(node, 0) === 0 && range.comparePoint(node, node.childNodes.length) === 0;
}

/** Three clicks select a cell up to the beginning of the next, which doesn't belong to it. */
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
