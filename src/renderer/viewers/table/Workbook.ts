import {
  type CellObject,
  type ParsingOptions,
  type Range,
  read,
  utils,
  type WorkBook,
  type WorkSheet,
} from '@e965/xlsx';
import { isDateFormat } from 'numfmt';
import { decodeText, encodeText, looksBinary } from '../../../shared/fileText';
import { ReadProblem } from '../../app/files/readAs';
import { AS_SHOWN, type CellFormat, type CellValues, TEXT } from './copiedTable';
import { DAYS_TO_1904, numberText } from './numberText';
import { COLUMN_LIMIT, SHEET_ROW_LIMIT, type TableTexts } from './rows';

/** The beginning of a sheet, with the sheet's own row numbers. The header holds the column letters. */
export interface Sheet extends TableTexts {
  /** Number of rows in the whole sheet. */
  readonly rowCount: number;
  readonly columnCount: number;
  readonly values: CellValues;
}

const FORMAT: ParsingOptions = {
  type: 'array',
  dense: true,
  cellHTML: false,
  cellNF: true,
  // Only for texts and web pages, where the library would take "12,50" for 1250 and "3/4" for a date.
  raw: true,
};
/** Number of bytes at the end of an archive that are searched for the names of its files. */
const DIRECTORY_BYTES = 1_000_000;
/**
 * Number of rows that are parsed at first, since long sheets open much sooner this way. Some sheets begin a
 * little lower, hence the extra rows.
 */
const ROWS_READ = SHEET_ROW_LIMIT + 100;
/** Matches the first bytes of packages (PK) and of the compound files that older versions wrote. */
const BINARY_WORKBOOK = /^(?:PK|\xd0\xcf)/;
/** Matches the beginning of SYLK and DIF files, which the library doesn't recognize after a byte order mark. */
const UNMARKED_TEXT = /^(?:ID;|TABLE)/;
const CHART_FILE = /xl\/charts\/chart(?:Ex)?\d*\.xml/g;
/** Matches no SVG files, because workbooks also contain each of them as a PNG file. */
const PICTURE_FILE = /xl\/media\/[\w-]+\.(?:png|jpe?g|gif|bmp|tiff?|emf|wmf)/gi;

const NO_CELLS: Sheet = {
  header: [],
  rows: [],
  startIndex: 1,
  rowCount: 0,
  columnCount: 0,
  values: { columnCount: 0, numbers: new Float64Array(), formatAt: new Uint16Array(), formats: [] },
};

/** Collects the exact values of cells. Typed arrays reach the page much faster than a million objects. */
class ValuesOfCells {
  readonly #formats: CellFormat[] = [AS_SHOWN, TEXT];
  /** Indexes into the list of formats, keyed by their codes. */
  readonly #indexes = new Map<string, number>();
  readonly #numbers: Float64Array;
  readonly #formatAt: Uint16Array;

  constructor(
    private readonly columnCount: number,
    rowCount: number,
    private readonly is1904: boolean,
  ) {
    this.#numbers = new Float64Array(columnCount * rowCount);
    this.#formatAt = new Uint16Array(columnCount * rowCount);
  }

  add(at: number, { t, v, z }: CellObject): void {
    // Texts and web pages have no formats. A spreadsheet program reads their numbers as if it opened the file.
    if (t === 's' && z !== undefined) this.#formatAt[at] = 1;
    if (t !== 'n' || typeof v !== 'number') return;
    // A number in a cell for texts is still a number.
    const code = typeof z === 'string' && z !== '' && z !== TEXT.code ? z : 'General';
    let index = this.#indexes.get(code);
    if (index === undefined) {
      index = this.#formats.push({ code, isDate: isDateFormat(code) }) - 1;
      this.#indexes.set(code, index);
    }
    this.#formatAt[at] = index;
    this.#numbers[at] = this.is1904 && this.#formats[index]?.isDate ? v + DAYS_TO_1904 : v;
  }

  get all(): CellValues {
    return {
      columnCount: this.columnCount,
      numbers: this.#numbers,
      formatAt: this.#formatAt,
      formats: this.#formats,
    };
  }
}

export class Workbook {
  /** Numbers of charts and pictures, which the library leaves out. Only known for XLSX and XLSM files. */
  readonly chartCount: number;
  readonly pictureCount: number;
  readonly #bytes: Uint8Array;
  #workbook: WorkBook;
  #isWhole = false;

  readonly #format: ParsingOptions;
  /** Whether the stored results are not valid until a program has calculated them. */
  readonly #mustCalculate: boolean;
  /** Whether the workbook counts its days from 1904. */
  readonly #is1904: boolean;

  constructor(
    file: Uint8Array,
    /** The user's language, for dates and numbers. */
    private readonly language = 'en-US',
  ) {
    const beginning = String.fromCharCode(...file.subarray(0, 5));
    // The library reads anything else as text, and would make a table of junk.
    const isBinary = BINARY_WORKBOOK.test(beginning);
    if (file.length === 0 || (looksBinary(file) && !isBinary)) {
      throw new ReadProblem('This file is not a workbook');
    }
    // Many programs export tables as texts or web pages with the extension XLS. The library only recognizes their
    // encoding by a byte order mark.
    const text = isBinary || UNMARKED_TEXT.test(beginning) ? null : decodeText(file, { language }).text;
    const bytes = text === null ? file : encodeText({ text, encoding: 'utf-8 with mark' });
    this.#bytes = bytes;
    const names = new TextDecoder('latin1').decode(bytes.subarray(-DIRECTORY_BYTES));
    // A small file has each name twice in this text.
    this.chartCount = new Set(names.match(CHART_FILE)).size;
    this.pictureCount = new Set(names.match(PICTURE_FILE)).size;
    // In files other than XLSX and XLSM, the library takes long for formulas, and returns a million empty cells for
    // a column with a format.
    const readsFormulas = names.includes('xl/workbook.xml');
    // Without `sheetStubs`, the library leaves out formulas that have no result.
    // Hidden rows and columns are only read with `cellStyles`.
    this.#format = {
      ...FORMAT,
      cellFormula: readsFormulas,
      sheetStubs: readsFormulas,
      cellStyles: readsFormulas,
    };
    // The library would take the commas of decimals for delimiters.
    if (text?.includes('\t')) this.#format.FS = '\t';
    this.#workbook = read(bytes, { ...this.#format, sheetRows: ROWS_READ });
    // The type lacks the properties of the calculation.
    const about = this.#workbook.Workbook as { readonly CalcPr?: { readonly fullCalcOnLoad?: unknown } };
    this.#mustCalculate = /^(1|true)$/.test(String(about?.CalcPr?.fullCalcOnLoad));
    this.#is1904 = this.#workbook.Workbook?.WBProps?.date1904 === true;
  }

  /** Names of the sheets that a spreadsheet program shows. */
  get sheetNames(): readonly string[] {
    const { SheetNames, Workbook: about } = this.#workbook;
    const visible = SheetNames.filter((_, index) => !about?.Sheets?.[index]?.Hidden);
    return visible.length > 0 ? visible : SheetNames;
  }

  sheet(index: number): Sheet {
    const name = this.sheetNames[index] ?? '';
    if (!this.#isWhole && isCutShort(this.#workbook.Sheets[name])) {
      this.#workbook = read(this.#bytes, this.#format);
      this.#isWhole = true;
    }
    const sheet = this.#workbook.Sheets[name];
    const range = sheet && rangeOf(sheet);
    if (!range) {
      if (this.#isDamaged(name)) throw new Error('The sheet is missing or cut off.');
      return NO_CELLS;
    }
    const { s: start, e: end } = range;
    const rowCount = end.r - start.r + 1;
    const columnCount = end.c - start.c + 1;
    const columns = Array.from({ length: Math.min(columnCount, COLUMN_LIMIT) }, (_, at) => start.c + at);
    const notes = new Map<number, Map<number, string>>();
    const values = new ValuesOfCells(columns.length, Math.min(rowCount, SHEET_ROW_LIMIT), this.#is1904);
    const rows = Array.from({ length: Math.min(rowCount, SHEET_ROW_LIMIT) }, (_, at) => {
      const cells = sheet['!data']?.[start.r + at];
      return columns.map((column, columnAt) => {
        const cell = cells?.[column];
        if (!cell) return '';
        const text = this.#textOf(cell);
        if (cell.c) {
          const number = start.r + at + 1;
          notes.set(number, (notes.get(number) ?? new Map()).set(columnAt, noteOf(cell.c)));
        }
        // As a formula, the text would calculate with the cells of the table into which it is pasted.
        const value: CellObject = this.#lacksResult(cell) ? { t: 's', v: text, z: TEXT.code } : cell;
        values.add(at * columns.length + columnAt, value);
        return text;
      });
    });
    const header = columns.map(utils.encode_col);
    const startIndex = start.r + 1;
    const hidden = {
      rows: new Set(
        rows.map((_, at) => startIndex + at).filter((number) => sheet['!rows']?.[number - 1]?.hidden),
      ),
      columns: new Set([...columns.keys()].filter((at) => sheet['!cols']?.[start.c + at]?.hidden)),
    };
    const tableStart = rows.findIndex((row) => row.filter(Boolean).length > 1);
    return {
      header,
      rows,
      startIndex,
      notes,
      hidden,
      titleCount: Math.max(0, tableStart),
      rowCount,
      columnCount,
      values: values.all,
    };
  }

  /** Whether a sheet only looks empty because the library has ignored an error. */
  #isDamaged(name: string): boolean {
    const { Sheets, SheetNames, Workbook: about } = this.#workbook;
    if (!Sheets[name]) return true;
    // The type lacks the id of the sheet's file.
    const { id } = (about?.Sheets?.[SheetNames.indexOf(name)] ?? {}) as { readonly id?: string };
    try {
      // With `WTF`, the library throws errors. The entries of the archive are only added with `bookFiles`.
      const { files = {} } = read(this.#bytes, {
        type: 'array',
        sheetRows: 1,
        bookFiles: true,
        WTF: true,
      }) as WorkBook & { readonly files?: Readonly<Record<string, { readonly content: Uint8Array }>> };
      const text = (path: string) => {
        const { content } = files[path] ?? {};
        return content && new TextDecoder().decode(Uint8Array.from(content)).trimEnd();
      };
      const relation = text('xl/_rels/workbook.xml.rels')?.match(
        new RegExp(`<[^>]*\\sId=["']${id}["'][^>]*>`),
      )?.[0];
      const [, target = ''] =
        /\sTarget=["'](?:\/xl\/)?(worksheets\/[^"']+\.xml)["']/.exec(relation ?? '') ?? [];
      return text(`xl/${target}`)?.endsWith('worksheet>') === false;
    } catch {
      return true;
    }
  }

  #textOf(cell: CellObject): string {
    if (this.#lacksResult(cell)) return `=${cell.f}`;
    const { t, v, z, w } = cell;
    // The library cuts off texts such as "1.01" if their format fills the cell with dots.
    if (t === 's' && z === '@*.') return String(v);
    // OpenDocument files contain the texts of their cells in place of the formats.
    const hasText = w !== undefined && typeof z !== 'string';
    if (t !== 'n' || typeof v !== 'number' || hasText) return utils.format_cell(cell);
    return numberText(v, String(z ?? 'General'), this.language, this.#is1904);
  }

  /** Whether a program that can't calculate has written the formula. */
  #lacksResult({ t, v, f }: CellObject): boolean {
    return f !== undefined && (t === 'z' || (this.#mustCalculate && t === 'n' && v === 0));
  }
}

/** Returns the text of a note, or of a comment with its replies. Most notes begin with their author. */
const noteOf = (notes: NonNullable<CellObject['c']>): string =>
  notes
    .map(({ a: author, t: text }) => (author && !text.startsWith(author) ? `${author}: ${text}` : text))
    .join('\n');

/** Whether the cell has more than a format. */
const isFilled = (cell: CellObject | undefined) =>
  cell !== undefined && (cell.t !== 'z' || cell.f !== undefined || cell.c !== undefined);

/**
 * Returns the range that the sheet uses, whether or not all of it was parsed. The range that the file states can
 * be too small, or contain only formats.
 */
function rangeOf(sheet: WorkSheet): Range | null {
  const stated = sheet['!fullref'] ?? sheet['!ref'];
  if (!stated) return null;
  const { s: start, e: end } = utils.decode_range(stated);
  const isCut = sheet['!fullref'] !== undefined;
  const last = isCut ? { ...end } : { r: -1, c: -1 };
  sheet['!data']?.forEach((cells, row) => {
    const column = cells.findLastIndex(isFilled);
    if (column < 0) return;
    start.r = Math.min(start.r, row);
    start.c = Math.min(start.c, cells.findIndex(isFilled));
    last.r = Math.max(last.r, row);
    last.c = Math.max(last.c, column);
  });
  return last.r < 0 ? null : { s: start, e: last };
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
