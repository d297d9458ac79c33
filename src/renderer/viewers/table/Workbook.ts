import {
  type CellObject,
  type ParsingOptions,
  type Range,
  read,
  utils,
  type WorkBook,
  type WorkSheet,
} from '@e965/xlsx';
import { looksBinary } from '../../../shared/fileText';
import { ReadProblem } from '../../app/files/readAs';
import { DateTexts } from './DateTexts';
import { separatorsOf } from './numberSeparators';
import { COLUMN_LIMIT, SHEET_ROW_LIMIT, type TableTexts } from './rows';

/** The beginning of a sheet, with the sheet's own row numbers. The header holds the column letters. */
export interface Sheet extends TableTexts {
  /** Number of rows in the whole sheet. */
  readonly rowCount: number;
  readonly columnCount: number;
}

const FORMAT: ParsingOptions = {
  type: 'array',
  dense: true,
  cellFormula: false,
  cellHTML: false,
  cellNF: true,
};
/**
 * Number of rows that are parsed at first, since long sheets open much sooner this way. Some sheets begin a
 * little lower, hence the extra rows.
 */
const ROWS_READ = SHEET_ROW_LIMIT + 100;
/** Matches the first bytes of packages (PK) and of the compound files that older versions wrote. */
const BINARY_WORKBOOK = /^(?:PK|\xd0\xcf)/;

export class Workbook {
  #workbook: WorkBook;
  #isWhole = false;

  readonly #dates: DateTexts;
  readonly #withSeparators: (text: string) => string;

  constructor(
    private readonly bytes: Uint8Array,
    /** The user's language, for dates and numbers. */
    language = 'en-US',
  ) {
    const beginning = String.fromCharCode(...bytes.subarray(0, 2));
    // The library reads anything else as text, and would make a table of junk.
    if (bytes.length === 0 || (looksBinary(bytes) && !BINARY_WORKBOOK.test(beginning))) {
      throw new ReadProblem('This file is not a workbook');
    }
    this.#workbook = read(bytes, { ...FORMAT, sheetRows: ROWS_READ });
    this.#withSeparators = separatorsOf(language);
    this.#dates = new DateTexts(language, this.#workbook.Workbook?.WBProps?.date1904);
  }

  get sheetNames(): readonly string[] {
    return this.#workbook.SheetNames;
  }

  sheet(index: number): Sheet {
    const name = this.sheetNames[index] ?? '';
    if (!this.#isWhole && isCutShort(this.#workbook.Sheets[name])) {
      this.#workbook = read(this.bytes, FORMAT);
      this.#isWhole = true;
    }
    const sheet = this.#workbook.Sheets[name];
    const range = sheet && rangeOf(sheet);
    if (!range) return { header: [], rows: [], startIndex: 1, rowCount: 0, columnCount: 0 };
    const { s: start, e: end } = range;
    const rowCount = end.r - start.r + 1;
    const columnCount = end.c - start.c + 1;
    const columns = Array.from({ length: Math.min(columnCount, COLUMN_LIMIT) }, (_, at) => start.c + at);
    const rows = Array.from({ length: Math.min(rowCount, SHEET_ROW_LIMIT) }, (_, at) => {
      const cells = sheet['!data']?.[start.r + at];
      return columns.map((column) => {
        const cell = cells?.[column];
        return cell ? this.#textOf(cell) : '';
      });
    });
    return { header: columns.map(utils.encode_col), rows, startIndex: start.r + 1, rowCount, columnCount };
  }

  #textOf(cell: CellObject): string {
    const date = this.#dates.textOf(cell);
    if (date !== null) return date;
    const text = utils.format_cell(cell);
    return cell.t === 'n' ? this.#withSeparators(text) : text;
  }
}

/** Returns the range that the sheet uses, whether or not all of it was parsed. */
function rangeOf(sheet: WorkSheet): Range | null {
  const range = sheet['!fullref'] ?? sheet['!ref'];
  return range ? utils.decode_range(range) : null;
}

/**
 * Whether rows are missing that the table should show. Files without a dimension don't say how long a sheet
 * is, so reaching the last parsed row counts.
 */
function isCutShort(sheet: WorkSheet | undefined): boolean {
  const range = sheet && rangeOf(sheet);
  if (!range || range.e.r < ROWS_READ - 1) return false;
  return sheet['!fullref'] === undefined || range.s.r + SHEET_ROW_LIMIT > ROWS_READ;
}
