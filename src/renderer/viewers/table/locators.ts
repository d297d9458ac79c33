import type { TableCellRange } from './tableCellRange';

type Cells = Pick<TableCellRange, 'r1' | 'r2' | 'c1' | 'c2'>;

/**
 * Returns text such as "Rows 4–6 · Width–Height", or only the rows if the first or last column has no name.
 */
export function csvLocator({ r1, r2, c1, c2 }: Cells, header: readonly string[]): string {
  const rows = r1 === r2 ? `Row ${r1}` : `Rows ${r1}–${r2}`;
  const first = header[c1];
  const last = header[c2];
  if (!first || !last) return rows;
  return `${rows} · ${c1 === c2 ? first : `${first}–${last}`}`;
}

/** Returns text such as "Doors!B4:D6", as cells are named in a formula. */
export function sheetLocator({ r1, r2, c1, c2 }: Cells, sheet: string, letters: readonly string[]): string {
  const name = /^\w+$/.test(sheet) ? sheet : `'${sheet.replaceAll("'", "''")}'`;
  const first = `${letters[c1]}${r1}`;
  const last = `${letters[c2]}${r2}`;
  return `${name}!${first === last ? first : `${first}:${last}`}`;
}
