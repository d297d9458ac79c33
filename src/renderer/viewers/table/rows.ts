import { countLabel } from '../../kit/text/text';

export type Row = readonly string[];

export interface TableTexts {
  /** Empty for a table without a header. */
  readonly header: Row;
  readonly rows: readonly Row[];
  /** Number of the first row. */
  readonly startIndex: number;
  readonly notes?: CellNotes;
  readonly hidden?: HiddenCells;
  /**
   * Number of rows above the actual table. Each has at most one text, such as a title, which continues over the empty
   * cells after it, as in spreadsheet programs.
   */
  readonly titleCount?: number;
}

/** Cells that a spreadsheet program hides. They are shown in grey. */
export interface HiddenCells {
  /** Numbers of the hidden rows. */
  readonly rows: ReadonlySet<number>;
  /** Indexes of the hidden columns. */
  readonly columns: ReadonlySet<number>;
}

/** Notes and comments of cells, keyed by the numbers of their rows and the indexes of their columns. */
export type CellNotes = ReadonlyMap<number, ReadonlyMap<number, string>>;

/** Number of rows on a page of a CSV file. */
export const PAGE_ROWS = 500;
/** Maximum number of rows shown of a sheet. */
export const SHEET_ROW_LIMIT = 2000;

/**
 * Maximum number of columns shown. A sheet may claim to have more than 16,000, and transferring as many would
 * block the page.
 */
export const COLUMN_LIMIT = 500;

export function columnCountOf(header: Row, rows: readonly Row[]): number {
  return rows.reduce((widest, row) => Math.max(widest, row.length), header.length);
}

/** Returns text such as "12 columns", or "first 500 of 900 columns" if not all are shown. */
export function columnsText(count: number): string {
  const columns = countLabel(count, 'column');
  return count > COLUMN_LIMIT ? `first ${COLUMN_LIMIT} of ${columns}` : columns;
}
