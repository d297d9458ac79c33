import Papa from 'papaparse';
import { tableText } from './copiedTable';
import { COLUMN_LIMIT, columnCountOf, PAGE_ROWS, type Row } from './rows';

export interface CsvPage {
  readonly rows: readonly Row[];
  /** Number of cells in the longest row, before it was cut. */
  readonly columnCount: number;
}

/**
 * Number of characters from which the delimiter is detected. The library would otherwise parse the whole text
 * for every possible delimiter.
 */
const PROBED_CHARS = 1_000_000;

/** Number of rows that a delimiter must divide evenly. */
const PROBED_ROWS = 10;

/** Maximum number of characters of a table that is copied whole. */
const COPIED_CHARS = 20_000_000;

/**
 * Matches a first line that only names the delimiter. It is written for Excel, which doesn't show it either.
 */
const DELIMITER_LINE = /^sep=(.)\r?\n/i;

/** Matches a line break that isn't the usual one of Windows. */
const PLAIN_BREAK = /[^\r]\n/;

/**
 * Reads a table from a text. Only the text and the start of each page are kept, since a million rows would
 * fill the memory.
 */
export class CsvText {
  readonly header: Row;
  readonly rowCount: number;
  readonly #text: string;
  readonly #pages: number[] = [];
  readonly #format: Papa.ParseConfig;

  /** Without a delimiter, it is detected. */
  constructor(file: string, delimiter = '') {
    // Several programs may have added rows, each with its own line breaks. The library supports only one kind.
    const lines = PLAIN_BREAK.test(file) ? file.replaceAll('\r\n', '\n') : file;
    const [firstLine = '', named = delimiter] = DELIMITER_LINE.exec(lines) ?? [];
    const text = lines.slice(firstLine.length);
    this.#text = text;
    const beginning = text.slice(0, PROBED_CHARS);
    const probe = { delimiter: named || evenDelimiter(beginning), skipEmptyLines: true, preview: 1 };
    const { meta } = Papa.parse<string[]>(beginning, probe);
    this.#format = {
      delimiter: meta.delimiter,
      newline: meta.linebreak as Papa.ParseConfig['newline'],
      skipEmptyLines: true,
      // The library's fast mode is slower here, because it splits the whole text into rows before it returns
      // the first one.
      fastMode: false,
    };
    let header: Row | null = null;
    let rows = 0;
    let end = 0;
    Papa.parse<string[]>(text, {
      ...this.#format,
      step: ({ data, meta }) => {
        if (header === null) header = data;
        else if (rows++ % PAGE_ROWS === 0) this.#pages.push(end);
        end = meta.cursor;
      },
    });
    this.header = header ?? [];
    this.rowCount = rows;
  }

  /** Returns the whole table as text for the clipboard, or null if it is too long. */
  wholeTable(): string | null {
    if (this.#text.length > COPIED_CHARS) return null;
    return tableText(Papa.parse<string[]>(this.#text, this.#format).data);
  }

  page(index: number): CsvPage {
    const [start = this.#text.length, end] = this.#pages.slice(index, index + 2);
    const { data } = Papa.parse<string[]>(this.#text.slice(start, end), this.#format);
    return {
      rows: data.map((row) => row.slice(0, COLUMN_LIMIT)),
      columnCount: columnCountOf(this.header, data),
    };
  }
}

/**
 * Returns a tab or semicolon if it divides the first rows into the same number of cells, or an empty text. The
 * library would prefer the commas of a list with decimal commas. Titles above the table and notes below it don't count.
 */
function evenDelimiter(text: string): string {
  const isFilled = (row: Row) => row.length > 1;
  const rowsOf = (delimiter: string) =>
    Papa.parse<string[]>(text, { delimiter, skipEmptyLines: true, preview: PROBED_ROWS }).data;
  const areEven = (rows: readonly Row[]) => rows.every(({ length }) => length === rows[0]?.length);
  const byCommas = rowsOf(',').filter(isFilled);
  const divides = (delimiter: string) => {
    const rows = rowsOf(delimiter);
    const table = rows.slice(rows.findIndex(isFilled));
    const filled = table.filter(isFilled);
    // The notes in a table with commas may contain semicolons. The header of other tables hardly contains commas.
    const hasCommas = filled[0]?.some((cell) => cell.includes(','));
    const areNotes = hasCommas && areEven(byCommas) && byCommas.length > filled.length;
    // A single text with a semicolon doesn't make a table.
    return filled.length > 1 && 2 * filled.length >= table.length && areEven(filled) && !areNotes;
  };
  return ['\t', ';'].find(divides) ?? '';
}
