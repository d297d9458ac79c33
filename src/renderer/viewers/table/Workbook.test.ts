import { CFB, utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { Workbook } from './Workbook';

const numbered = (count: number) => Array.from({ length: count }, (_, at) => [`Door ${at + 1}`, at]);

function workbookOf(rows: readonly (readonly unknown[])[], origin = 'A1'): Uint8Array {
  const book = utils.book_new();
  const sheet = utils.sheet_add_aoa({}, rows as unknown[][], { origin });
  sheet['!ref'] = sheet['!ref']?.replace('A1', origin);
  utils.book_append_sheet(book, sheet);
  return write(book, { type: 'buffer' });
}

function changed(
  workbook: Uint8Array,
  change: (text: string) => string,
  part = 'worksheets/sheet1.xml',
): Uint8Array {
  const files = CFB.read(workbook as Buffer, { type: 'buffer' });
  const entry = CFB.find(files, `/xl/${part}`);
  if (!entry) throw new Error(`There is no ${part}.`);
  entry.content = Buffer.from(change(Buffer.from(entry.content as Uint8Array).toString()));
  entry.size = entry.content.length;
  return CFB.write(files, { type: 'buffer', fileType: 'zip' }) as Uint8Array;
}

/**
 * Removes the sheet's dimension. Programs that don't know the end of a sheet when they begin to write it
 * leave it out.
 */
const withoutDimension = (workbook: Uint8Array) =>
  changed(workbook, (text) => text.replace(/<dimension[^>]*>/, ''));

test('returns where a sheet begins, and the formatted text of its cells', () => {
  const { header, startIndex, rows, columnCount } = new Workbook(
    workbookOf(
      [
        ['Area', { t: 'n', v: 0.125, z: '0.0%' }],
        [],
        [
          { t: 's', v: '1.01', z: '@*.' },
          { t: 'e', v: 7 },
        ],
      ],
      'C3',
    ),
  ).sheet(0);
  expect({ header, startIndex, columnCount }).toEqual({ header: ['C', 'D'], startIndex: 3, columnCount: 2 });
  expect(rows).toEqual([
    ['Area', '12.5%'],
    ['', ''],
    ['1.01', '#DIV/0!'],
  ]);
});

test.each([
  ['a long sheet', workbookOf(numbered(5000)), 1],
  ['a sheet that begins far below', workbookOf(numbered(5000), 'B3001'), 3001],
  ['a sheet without a dimension', withoutDimension(workbookOf(numbered(5000))), 1],
])('reads the beginning of %s and counts the other rows', (_name, bytes, startIndex) => {
  const sheet = new Workbook(bytes).sheet(0);
  expect([sheet.startIndex, sheet.rowCount, sheet.rows.length]).toEqual([startIndex, 5000, 2000]);
  expect(sheet.rows.at(-1)).toEqual(['Door 2000', '1999']);
});

test.each([
  ['m/d/yy', '3/9/2047', '09.03.2047'],
  ['m/d/yy h:mm', '3/9/2047 18:00', '09.03.2047 18:00'],
  ['dd/mm/yyyy', '09/03/2047', '09.03.2047'],
  ['d/ mmmm yyyy', '9/ March 2047', '9. März 2047'],
  ['d"/"m', '9/3', '9/3'],
  ['dd.mm.yyyy', '09.03.2047', '09.03.2047'],
  ['mm:ss.0', '00:00.0', '00:00,0'],
  ['h:mm AM/PM', '6:00 PM', '6:00 PM'],
  ['d. mmmm "mmm"', '9. March mmm', '9. März mmm'],
  ['ddd d mmm', 'Sat 9 Mar', 'Sa 9 Mrz'],
  ['[$-407]d. mmmm yyyy;@', '9. März 2047', '9. März 2047'],
  ['[$-407]dddd', 'Samstag', 'Samstag'],
  ['[$-F800]dddd, mmmm dd, yyyy', 'Saturday, March 9, 2047', 'Samstag, 9. März 2047'],
])('a date with the format %s is shown as %s or %s', (format, english, german) => {
  const bytes = workbookOf([[{ t: 'n', v: 53_760.75, z: format }]]);
  const texts = ['en-US', 'de'].map((language) => new Workbook(bytes, language).sheet(0).rows[0]?.[0]);
  expect(texts).toEqual([english, german]);
});

test.each([
  [1234.5, '#,##0.00 "€"', '1,234.50 €', '1.234,50 €'],
  [1500, '#,##0', '1,500', '1.500'],
  [0.18, 'General', '0.18', '0,18'],
  [0.256, '0.0%', '25.6%', '25,6%'],
  [0.0725, '0.00\\ %', '7.25 %', '7,25 %'],
  [-0.0725, '0.00" "%;[Red]\\-0.00" "%', '-7.25 %', '-7,25 %'],
  [-0.285, '[<1]0.0%;0', '-28.5%', '-28,5%'],
  [1234.5, '[$-407]#,##0.00', '1,234.50', '1.234,50'],
  [1234.5, '#,##0.00\\ [$€-407]', '1,234.50 €', '1.234,50 €'],
  [0.5, '±0.000', '±0.500', '±0,500'],
  [12.5, 'General" m²"', '12.5 m²', '12,5 m²'],
  [-12.5, 'General;[Red]-General', '-12.5', '-12,5'],
  [3.5, '0.0‰', '3.5‰', '3,5‰'],
  [-1234.5, '£#,##0.00', '-£1,234.50', '-£1.234,50'],
  [12_345, '0-00', '123-45', '123-45'],
  [0.285, '0.00', '0.29', '0,29'],
  [1.005, '#,##0.00 "€"', '1.01 €', '1,01 €'],
  [1234.565, '#,##0.0##', '1,234.565', '1.234,565'],
  [1234, '#,##0.##', '1,234.', '1.234,'],
  [2.5, '# ?/?', '2 1/2', '2 1/2'],
  [1234.5, '#,##0.\\-', '1,235.-', '1.235,-'],
  [1.1, '"Item "00.00', 'Item 01.10', 'Item 01,10'],
  [12_345, '0.E+00', '1.E+04', '1,E+04'],
  [12.35, '0.0?', '12.35', '12,35'],
  [-0.25, '[h]:mm', '-6:00', '-6:00'],
  [-0.25, 'h:mm', '-0.25', '-0,25'],
])('the number %d with the format %s is shown as %s or %s', (value, format, english, german) => {
  const bytes = workbookOf([[{ t: 'n', v: value, z: format }, '1,500.5']]);
  const rows = ['en-US', 'de'].map((language) => new Workbook(bytes, language).sheet(0).rows[0]);
  expect(rows).toEqual([
    [english, '1,500.5'],
    [german, '1,500.5'],
  ]);
});

test.each([
  ['stores no results', '<calcPr/>', '', '=SUM(A1:A2)'],
  ['stores zeros in place of results', '<calcPr fullCalcOnLoad="1"/>', '<v>0</v>', '=SUM(A1:A2)'],
  ['has calculated', '<calcPr/>', '<v>0</v>', '0'],
])('a formula is shown if the program that wrote it %s', (_name, properties, result, shown) => {
  const sum = `<row r="3"><c r="A3"><f>SUM(A1:A2)</f>${result}</c></row>`;
  const sheet = changed(workbookOf([[1], [2]]), (text) => text.replace('</sheetData>', `${sum}</sheetData>`));
  const bytes = changed(sheet, (text) => text.replace('</sheets>', `</sheets>${properties}`), 'workbook.xml');
  const { rows, values } = new Workbook(bytes).sheet(0);
  expect(rows).toEqual([['1'], ['2'], [shown]]);
  // It is copied as a text, since it would calculate with the cells of another table.
  expect(values.formats[values.formatAt[2] ?? 0]?.code).toBe(shown === '0' ? 'General' : '@');
});

test('a sheet ends where its cells do, whatever range the file states', () => {
  const stated = (range: string, more = '') =>
    changed(workbookOf(numbered(3)), (text) =>
      text
        .replace(/<dimension[^>]*>/, `<dimension ref="${range}"/>`)
        .replace('</sheetData>', `${more}</sheetData>`),
    );
  const sizes = [
    stated('A1:A2'),
    stated('A1:F9', '<row r="9"><c r="F9" s="0"/></row>'),
    changed(workbookOf([]), (text) =>
      text.replace(/<sheetData.*$/s, '<sheetData><row r="9"><c r="F9" s="0"/></row></sheetData></worksheet>'),
    ),
  ].map((bytes) => {
    const { rowCount, columnCount } = new Workbook(bytes).sheet(0);
    return [rowCount, columnCount];
  });
  expect(sizes).toEqual([
    [3, 2],
    [3, 2],
    [0, 0],
  ]);
});

test.each([
  ['an empty file', ''],
  ['binary data', '\u0001\u0000\u0002\u0003'],
])('refuses %s, which the library would read as a table', (_name, text) => {
  expect(() => new Workbook(new TextEncoder().encode(text))).toThrow('This file is not a workbook');
});

test('a damaged sheet is reported, and an empty one is not', () => {
  const cut = changed(workbookOf([['Door']]), (text) => text.slice(0, text.indexOf('<dimension')));
  expect(() => new Workbook(cut).sheet(0)).toThrow('missing or cut off');
  const lost = changed(workbookOf([['Door']]), () => '');
  expect(() => new Workbook(lost).sheet(0)).toThrow('missing or cut off');
  expect(new Workbook(workbookOf([])).sheet(0).rowCount).toBe(0);
});

test('charts and pictures are counted, because they are left out', () => {
  const files = CFB.read(workbookOf([['Door']]) as Buffer, { type: 'buffer' });
  for (const name of ['chart1', 'chart2', 'chartEx1', 'style1', '_rels/chart1']) {
    CFB.utils.cfb_add(files, `/xl/charts/${name}.xml`, Buffer.from('<a/>'));
  }
  for (const name of ['image1.png', 'image2.jpeg', 'image3.svg']) {
    CFB.utils.cfb_add(files, `/xl/media/${name}`, Buffer.from('picture'));
  }
  const { chartCount, pictureCount } = new Workbook(
    CFB.write(files, { type: 'buffer', fileType: 'zip' }) as Uint8Array,
  );
  expect({ chartCount, pictureCount }).toEqual({ chartCount: 3, pictureCount: 2 });
});

test('hidden sheets are left out', () => {
  const book = utils.book_new();
  for (const name of ['Prices', 'Doors']) utils.book_append_sheet(book, utils.aoa_to_sheet([[name]]), name);
  utils.book_set_sheet_visibility(book, 'Prices', 1);
  const workbook = new Workbook(write(book, { type: 'buffer' }));
  expect(workbook.sheetNames).toEqual(['Doors']);
  expect(workbook.sheet(0).rows).toEqual([['Doors']]);
});

test('returns which rows and columns of a sheet are hidden', () => {
  const book = utils.book_new();
  const sheet = utils.sheet_add_aoa({}, [['Door', 410], ['Old door']], { origin: 'C3' });
  sheet['!ref'] = 'C3:D4';
  sheet['!rows'] = [{}, {}, {}, { hidden: true }];
  sheet['!cols'] = [{}, {}, {}, { hidden: true }];
  utils.book_append_sheet(book, sheet);
  const { hidden } = new Workbook(write(book, { type: 'buffer' })).sheet(0);
  expect(hidden).toEqual({ rows: new Set([4]), columns: new Set([1]) });
});

test.each([
  ['a text in UTF-8', Buffer.from('Tür\t1')],
  ['a text of Windows', Buffer.from('Tür\t1', 'latin1')],
  ['a web page of Windows', Buffer.from('<table><tr><td>Tür</td><td>1</td></tr></table>', 'latin1')],
  ['a SYLK file', Buffer.from('ID;P\nC;Y1;X1;K"Tür"\nC;Y1;X2;K1\nE\n', 'latin1')],
])('reads umlauts of %s with the extension of a workbook', (_name, bytes) => {
  expect(new Workbook(bytes).sheet(0).rows).toEqual([['Tür', '1']]);
});

test.each([
  ['a text', 'Item\tPrice\tRatio\n01.10\t12,50\t3/4'],
  [
    'a web page',
    '<table><tr><td>Item</td><td>Price</td><td>Ratio</td></tr><tr><td>01.10</td><td>12,50</td><td>3/4</td></tr></table>',
  ],
])('shows the numbers of %s with the extension of a workbook as they are written', (_name, text) => {
  const { rows, values } = new Workbook(Buffer.from(text), 'de').sheet(0);
  expect(rows).toEqual([
    ['Item', 'Price', 'Ratio'],
    ['01.10', '12,50', '3/4'],
  ]);
  // Without a text format, a spreadsheet program reads the pasted cells as numbers.
  expect(new Set(values.formatAt)).toEqual(new Set([0]));
});

test('returns the notes of cells with their authors', () => {
  const book = utils.book_new();
  const sheet = utils.aoa_to_sheet([['Door'], ['Oak', 410, null]], { sheetStubs: true });
  utils.cell_add_comment(sheet.B2, 'Too dear', 'Ada');
  utils.cell_add_comment(sheet.A2, 'Ben:\nWhich oak?', 'Ben');
  utils.cell_add_comment(sheet.C2, 'From whom?', 'Ada');
  utils.book_append_sheet(book, sheet);
  const { notes } = new Workbook(write(book, { type: 'buffer' })).sheet(0);
  expect(notes).toEqual(
    new Map([
      [
        2,
        new Map([
          [0, 'Ben:\nWhich oak?'],
          [1, 'Ada: Too dear'],
          [2, 'Ada: From whom?'],
        ]),
      ],
    ]),
  );
});
