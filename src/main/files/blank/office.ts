import { buildStoredZip, type ZipPart } from './storedZip';

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const SHEETS = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const WORDS = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const FORMATS = 'application/vnd.openxmlformats-officedocument';

export function blankDocx(): Buffer {
  return buildStoredZip([
    contentTypes({ '/word/document.xml': `${FORMATS}.wordprocessingml.document.main+xml` }),
    relationships('_rels/.rels', [['officeDocument', 'word/document.xml']]),
    xmlPart(
      'word/document.xml',
      `<w:document xmlns:w="${WORDS}"><w:body><w:p/><w:sectPr>`,
      // A4 with margins of one inch, in twentieths of a point.
      '<w:pgSz w:w="11906" w:h="16838"/>',
      '<w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="708" w:footer="708" w:gutter="0"/>',
      '</w:sectPr></w:body></w:document>',
    ),
  ]);
}

export type Cell = string | number | null;

/** Style that the second cell format of a workbook has: the short date of the user's system. */
const DATE_STYLE = '<xf numFmtId="14" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>';

/** Returns an Excel workbook with one sheet. Texts such as `2023-03-15` become dates. */
export function xlsxOf(rows: readonly (readonly Cell[])[]): Buffer {
  const hasDates = rows.some((row) => row.some((cell) => dayNumber(cell) !== null));
  const cells = rows.map((row) => `<row>${row.map(cellXml).join('')}</row>`).join('');
  const sheetData = cells === '' ? '<sheetData/>' : `${columnsXml(rows)}<sheetData>${cells}</sheetData>`;
  return buildStoredZip([
    contentTypes({
      '/xl/workbook.xml': `${FORMATS}.spreadsheetml.sheet.main+xml`,
      '/xl/worksheets/sheet1.xml': `${FORMATS}.spreadsheetml.worksheet+xml`,
      '/xl/styles.xml': `${FORMATS}.spreadsheetml.styles+xml`,
    }),
    relationships('_rels/.rels', [['officeDocument', 'xl/workbook.xml']]),
    xmlPart(
      'xl/workbook.xml',
      `<workbook xmlns="${SHEETS}" xmlns:r="${RELATIONS}">`,
      '<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>',
    ),
    relationships('xl/_rels/workbook.xml.rels', [
      ['worksheet', 'worksheets/sheet1.xml'],
      ['styles', 'styles.xml'],
    ]),
    xmlPart('xl/worksheets/sheet1.xml', `<worksheet xmlns="${SHEETS}">${sheetData}</worksheet>`),
    xmlPart(
      'xl/styles.xml',
      `<styleSheet xmlns="${SHEETS}">`,
      '<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>',
      // Excel reserves the first two fills and ignores their content.
      '<fills count="2"><fill><patternFill patternType="none"/></fill>',
      '<fill><patternFill patternType="gray125"/></fill></fills>',
      '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
      '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
      `<cellXfs count="${hasDates ? 2 : 1}"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>`,
      `${hasDates ? DATE_STYLE : ''}</cellXfs>`,
      '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
      '</styleSheet>',
    ),
  ]);
}

/** Range of column widths, in characters. */
const COLUMN_WIDTHS = { min: 9, max: 60 };

/** Makes columns as wide as their texts. By default, the next column would cover most of them. */
function columnsXml(rows: readonly (readonly Cell[])[]): string {
  const widths: number[] = [];
  for (const row of rows) {
    for (const [column, cell] of row.entries()) {
      const length = typeof cell === 'string' ? cell.length + 2 : 0;
      widths[column] = Math.max(widths[column] ?? COLUMN_WIDTHS.min, Math.min(length, COLUMN_WIDTHS.max));
    }
  }
  const columns = widths.map(
    (width, column) => `<col min="${column + 1}" max="${column + 1}" width="${width}" customWidth="1"/>`,
  );
  return columns.length > 0 ? `<cols>${columns.join('')}</cols>` : '';
}

const DAY_MS = 86_400_000;
/** Day from which Excel counts. Because it also counts a 29 February 1900, this is a day early. */
const DAY_ZERO = Date.UTC(1899, 11, 30) / DAY_MS;
/** Excel's number of 1 March 1900. Earlier days have other numbers in other programs. */
const FIRST_DAY = 61;

/** Returns Excel's number of a day that is written like `2023-03-15`, or null for all other cells. */
function dayNumber(cell: Cell): number | null {
  if (typeof cell !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(cell)) return null;
  const time = Date.parse(cell);
  // Some days of the pattern don't exist, and JavaScript may take 31 February for a day in March.
  if (Number.isNaN(time) || new Date(time).toISOString().slice(0, 10) !== cell) return null;
  const day = time / DAY_MS - DAY_ZERO;
  return day < FIRST_DAY ? null : day;
}

function cellXml(cell: Cell): string {
  if (cell === null) return '<c/>';
  if (typeof cell === 'number') return `<c><v>${cell}</v></c>`;
  const day = dayNumber(cell);
  if (day !== null) return `<c s="1"><v>${day}</v></c>`;
  // Characters that XML doesn't allow would make the whole workbook unreadable.
  const text = cell
    .replace(/[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, '')
    .replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  return `<c t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`;
}

function xmlPart(name: string, ...pieces: readonly string[]): ZipPart {
  return { name, data: `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${pieces.join('')}` };
}

function contentTypes(overrides: Readonly<Record<string, string>>): ZipPart {
  return xmlPart(
    '[Content_Types].xml',
    `<Types xmlns="${PACKAGE}/content-types">`,
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    ...Object.entries(overrides).map(
      ([part, type]) => `<Override PartName="${part}" ContentType="${type}"/>`,
    ),
    '</Types>',
  );
}

function relationships(name: string, targets: readonly (readonly [type: string, target: string])[]): ZipPart {
  return xmlPart(
    name,
    `<Relationships xmlns="${PACKAGE}/relationships">`,
    ...targets.map(
      ([type, target], index) =>
        `<Relationship Id="rId${index + 1}" Type="${RELATIONS}/${type}" Target="${target}"/>`,
    ),
    '</Relationships>',
  );
}
