import { utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { tableHtml, tableText } from './copiedTable';
import { Workbook } from './Workbook';

test('a cell with a tab, a line break or a quote at its start stays one cell', () => {
  const rows = [
    ['Door', 'two\tparts', 'two\nlines'],
    ['"Oak" door', '6" pipe', ''],
  ];
  expect(tableText(rows)).toBe('Door\t"two\tparts"\t"two\nlines"\n"""Oak"" door"\t6" pipe\t');
});

test.each([
  [{ t: 'n', v: 1234.5678, z: '#,##0.00' }, ['x:num="1234.5678"', 'sdval="1234.5678"', '>1.234,57<']],
  [{ t: 'n', v: 53_760, z: 'd. mmm yyyy' }, ['sdval="53760"', 'sdnum="1033;1033;YYYY-MM-DD"']],
  [{ t: 's', v: '007' }, ['x:str="007"', 'sdnum="1033;1033;@"', "mso-number-format:'\\@'"]],
  [{ t: 's', v: '=1+1' }, ['x:str="=1+1"', 'sdnum="1033;1033;@"']],
  [{ t: 's', v: 'a<b\n"c"' }, ['x:str="a&lt;b\n&quot;c&quot;"', 'a&lt;b<br']],
])('the cell %j keeps its exact value in a spreadsheet program', (cell, marks) => {
  const book = utils.book_new(
    utils.aoa_to_sheet([
      ['Area', 'Door'],
      [null, cell],
    ] as unknown[][]),
  );
  const { rows, values } = new Workbook(write(book, { type: 'buffer' }), 'de').sheet(0);
  const html = tableHtml(rows, values, { firstRow: 1, lastRow: 1, firstColumn: 1, lastColumn: 1 });
  for (const mark of marks) expect(html).toContain(mark);
  expect(html.match(/<td/g)).toHaveLength(1);
});
