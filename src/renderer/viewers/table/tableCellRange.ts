import { tableText } from './copiedTable';
import { columnCountOf, type TableTexts } from './rows';

/** Cells between two corners, which are included. */
export interface CellArea {
  /** Number of the first row. */
  readonly r1: number;
  readonly r2: number;
  /** Index of the first column. */
  readonly c1: number;
  readonly c2: number;
}

export interface TableCellRange extends CellArea {
  /** Selected rows as lines with tabs between the cells, or the selected part of a single cell. */
  readonly text: string;
  /** Whether the selection covers the whole table, as after Ctrl+A. */
  readonly isWhole: boolean;
  /** Whether only a part of a single cell is selected. */
  readonly isWithinCell: boolean;
}

/**
 * Returns the selected cells. The text covers whole cells, unless the selection lies within a single one. It
 * comes from the rows, because only the cells in view are in the page.
 */
export function tableCellRange(
  range: Range,
  root: Element | null,
  text: string,
  { header, rows, startIndex }: TableTexts,
): TableCellRange | null {
  if (!root || rows.length === 0) return null;
  const isWhole = coversTable(range, root);
  const area = isWhole
    ? { r1: startIndex, r2: startIndex + rows.length - 1, c1: 0, c2: columnCountOf(header, rows) - 1 }
    : selectedArea(range, root);
  if (!area) return null;
  const { r1, r2, c1, c2 } = area;
  if (!isWhole && isSingle(area)) {
    const shown = root.querySelector(`td[data-r="${r1}"][data-c="${c1}"]`)?.textContent ?? '';
    const isWithinCell = text.trim() !== shown.trim();
    // A very long text is drawn only in part.
    const all = isWithinCell ? text : (rows[r1 - startIndex]?.[c1] ?? text);
    return { ...area, text: all, isWhole, isWithinCell };
  }
  const lines = rows
    .slice(r1 - startIndex, r2 - startIndex + 1)
    .map((row) => Array.from({ length: c2 - c1 + 1 }, (_, at) => row[c1 + at] ?? ''));
  return { ...area, text: tableText(lines), isWhole, isWithinCell: false };
}

export const isSingle = ({ r1, r2, c1, c2 }: CellArea): boolean => r1 === r2 && c1 === c2;

/** Whether a selection covers the whole table, as after Ctrl+A. */
export function coversTable(range: Range, root: Element): boolean {
  const table = root.querySelector('table');
  return table !== null && contains(range, table);
}

/**
 * Returns the cells between the one where a selection begins and the one where it ends, as a spreadsheet
 * does. The browser selects whole lines of text between them, and so cells of all columns.
 */
export function selectedArea(range: Range, root: Element): CellArea | null {
  let start = cellAround(range.startContainer, root);
  let end = cellAround(range.endContainer, root);
  if (!start || !end || isTripleClick(range, start, end)) {
    const touched = [...root.querySelectorAll<HTMLElement>('td[data-c]')].filter((cell) =>
      touches(range, cell),
    );
    start ??= touched[0];
    end = touched.at(-1);
  }
  if (!start || !end) return null;
  const [r1, r2] = [Number(start.dataset.r), Number(end.dataset.r)];
  const columns = [Number(start.dataset.c), Number(end.dataset.c)];
  return { r1, r2, c1: Math.min(...columns), c2: Math.max(...columns) };
}

/** Returns the cell that contains a node, unless it belongs to another table. */
export function cellAround(node: Node | null | undefined, root: Element | null): HTMLElement | undefined {
  const element = node instanceof Element ? node : node?.parentElement;
  const cell = element?.closest<HTMLElement>('td[data-c]');
  return cell && root?.contains(cell) ? cell : undefined;
}

function contains(range: Range, node: Node): boolean {
  return range.comparePoint(node, 0) === 0 && range.comparePoint(node, node.childNodes.length) === 0;
}

/** A triple click selects a cell up to the beginning of the next one, which may be in the next row. */
function isTripleClick({ startOffset, endOffset }: Range, start: Element, end: Element): boolean {
  if (startOffset !== 0 || endOffset !== 0) return false;
  const next = start.nextElementSibling ?? start.parentElement?.nextElementSibling?.querySelector('td');
  return next === end;
}

/** Whether the selection contains any text of the cell. */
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
