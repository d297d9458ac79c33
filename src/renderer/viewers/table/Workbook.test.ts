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

/** As programs write it that don't know the end of a sheet when they begin. */
function withoutDimension(workbook: Uint8Array): Uint8Array {
  const files = CFB.read(workbook as Buffer, { type: 'buffer' });
  const sheet = CFB.find(files, '/xl/worksheets/sheet1.xml');
  if (!sheet) throw new Error('There is no sheet.');
  const text = Buffer.from(sheet.content as Uint8Array).toString();
  sheet.content = Buffer.from(text.replace(/<dimension[^>]*>/, ''));
  sheet.size = sheet.content.length;
  return CFB.write(files, { type: 'buffer', fileType: 'zip' }) as Uint8Array;
}

test('tells where a sheet begins, and shows what its cells show', () => {
  const { header, startIndex, rows, columnCount } = new Workbook(
    workbookOf([['Area', { t: 'n', v: 0.125, z: '0.0%' }], [], [null, { t: 'e', v: 7 }]], 'C3'),
  ).sheet(0);
  expect({ header, startIndex, columnCount }).toEqual({ header: ['C', 'D'], startIndex: 3, columnCount: 2 });
  expect(rows).toEqual([
    ['Area', '12.5%'],
    ['', ''],
    ['', '#DIV/0!'],
  ]);
});

test.each([
  ['a long sheet', workbookOf(numbered(5000)), 1],
  ['one that begins far below', workbookOf(numbered(5000), 'B3001'), 3001],
  ['one that does not say how far it reaches', withoutDimension(workbookOf(numbered(5000))), 1],
])('reads the beginning of %s and counts the rest', (_name, bytes, startIndex) => {
  const sheet = new Workbook(bytes).sheet(0);
  expect([sheet.startIndex, sheet.rowCount, sheet.rows.length]).toEqual([startIndex, 5000, 2000]);
  expect(sheet.rows.at(-1)).toEqual(['Door 2000', '1999']);
});

test.each([
  ['nothing', ''],
  ['junk', '\u0001\u0000\u0002\u0003'],
])('refuses %s, which the reader would show as a table', (_name, text) => {
  expect(() => new Workbook(new TextEncoder().encode(text))).toThrow('This file is not a workbook');
});
