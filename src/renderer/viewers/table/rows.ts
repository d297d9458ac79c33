import { countLabel } from '../../kit/text';

export type Row = readonly string[];

export interface TableTexts {
  /** Without any texts the table has no header. */
  readonly header: Row;
  readonly rows: readonly Row[];
  /** The number of the first row. */
  readonly startIndex: number;
}

/** Of a CSV file, which shows one page at a time. */
export const PAGE_ROWS = 500;
/** Of a sheet, which shows only its beginning. */
export const SHEET_ROW_LIMIT = 2000;

/** A sheet may claim to reach to its sixteen-thousandth column; to hand over as many would stop the page. */
export const COLUMN_LIMIT = 500;

export function columnCountOf(header: Row, rows: readonly Row[]): number {
  return rows.reduce((widest, row) => Math.max(widest, row.length), header.length);
}

/** "12 columns", or how many of them are shown. */
export function columnsText(count: number): string {
  const columns = countLabel(count, 'column');
  return count > COLUMN_LIMIT ? `first ${COLUMN_LIMIT} of ${columns}` : columns;
}
