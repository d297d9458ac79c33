import type { Row } from './rows';

/**
 * What a spreadsheet program must know about the cells of a table, besides their texts. Both lists hold one
 * item per cell, row by row.
 */
export interface CellValues {
  readonly columnCount: number;
  /** Exact values of the numbers and dates. Dates are counted in days from 1900. */
  readonly numbers: Float64Array;
  /** Indexes into `formats`. */
  readonly formatAt: Uint16Array;
  /** Number formats, after `AS_SHOWN` and `TEXT`. */
  readonly formats: readonly CellFormat[];
}

export interface CellFormat {
  /** Format as Excel writes it in English, such as `0.00`. */
  readonly code: string;
  readonly isDate: boolean;
}

/** Format of cells whose text says all: empty ones, truth values and errors. */
export const AS_SHOWN: CellFormat = { code: '', isDate: false };
export const TEXT: CellFormat = { code: '@', isDate: false };

/** Part of a table that is copied. All numbers are indexes, and the last ones are included. */
export interface CopiedCells {
  readonly firstRow: number;
  readonly lastRow: number;
  readonly firstColumn: number;
  readonly lastColumn: number;
}

/**
 * Returns one line for each row, with tabs between the cells. Cells that contain either are put in quotes, as
 * spreadsheet programs do.
 */
export function tableText(rows: readonly Row[]): string {
  return rows.map((row) => row.map(quoted).join('\t')).join('\n');
}

const quoted = (text: string) => (/[\t\r\n]|^"/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);

/** Matches texts that a spreadsheet program may take for a number, a date, a truth value or a formula. */
const AMBIGUOUS = /\d|^\s*[=+@-]|^\s*(?:true|false)\s*$/i;

/**
 * Returns the cells as an HTML table with exact numbers. Excel reads `x:num`, `x:str` and
 * `mso-number-format`, and other spreadsheet programs read `sdval` and `sdnum`.
 */
export function tableHtml(rows: readonly Row[], values: CellValues, cells: CopiedCells): string {
  const { firstRow, lastRow, firstColumn, lastColumn } = cells;
  const lines: string[] = [];
  for (let row = firstRow; row <= lastRow; row++) {
    let line = '';
    for (let column = firstColumn; column <= lastColumn; column++) {
      const at = row * values.columnCount + column;
      const format = values.formats[values.formatAt[at] ?? 0] ?? AS_SHOWN;
      line += cellHtml(rows[row]?.[column] ?? '', format, values.numbers[at] ?? 0);
    }
    lines.push(`<tr>${line}</tr>`);
  }
  const namespace = 'xmlns:x="urn:schemas-microsoft-com:office:excel"';
  return `<html ${namespace}><body><table ${namespace}>${lines.join('\n')}</table></body></html>`;
}

function cellHtml(text: string, { code, isDate }: CellFormat, value: number): string {
  const shown = escaped(text).replaceAll(/\r\n?|\n/g, '<br style="mso-data-placement:same-cell">');
  if (code === AS_SHOWN.code) return `<td>${shown}</td>`;
  // Formats are written in English, which has the number 1033.
  const known = escaped(isDate ? simpleDateFormat(value) : code);
  const marks = `style="mso-number-format:${styleText(code)}" sdnum="1033;1033;${known}"`;
  if (code !== TEXT.code) return `<td x:num="${value}" sdval="${value}" ${marks}>${shown}</td>`;
  const exact = `x:str="${escaped(text)}"`;
  return AMBIGUOUS.test(text) ? `<td ${exact} ${marks}>${shown}</td>` : `<td ${exact}>${shown}</td>`;
}

/**
 * Returns a format that all spreadsheet programs know. With any other, some of them show dates as numbers of
 * days.
 */
function simpleDateFormat(days: number): string {
  if (days < 1) return '[HH]:MM:SS';
  return Number.isInteger(days) ? 'YYYY-MM-DD' : 'YYYY-MM-DD HH:MM:SS';
}

const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

/** Returns a format as text of a style sheet, with the escape sequences that Excel reads. */
function styleText(format: string): string {
  const text = format.replace(/[^\w\s\u0080-\uffff]/g, (sign) =>
    /["'<>&]/.test(sign) ? `\\00${sign.charCodeAt(0).toString(16)}` : `\\${sign}`,
  );
  return `'${text}'`;
}
