import { expect, test } from 'vitest';
import { CsvText } from './CsvText';

test('returns any page of a long table, even if a value contains what looks like a row', () => {
  const row = (n: number) => `${n},"Door ""${n}"", left\n${n},fake"`;
  const csv = new CsvText(
    `\r\nno,name\r\n\r\n${Array.from({ length: 1001 }, (_, i) => row(i + 1)).join('\r\n\r\n')}\r\n`,
  );
  expect(csv.header).toEqual(['no', 'name']);
  expect(csv.rowCount).toBe(1001);
  expect([0, 1, 2, 3].map((page) => csv.page(page).rows.length)).toEqual([500, 500, 1, 0]);
  expect(csv.page(1).rows[0]).toEqual(['501', 'Door "501", left\n501,fake']);
  expect(csv.page(2).rows).toEqual([['1001', 'Door "1001", left\n1001,fake']]);
});

test.each([
  ['a;b\n1;2,5', undefined, ['a', 'b'], [['1', '2,5']]],
  ['0,25;0,50;3,75\n1,5;2,5;3,5', undefined, ['0,25', '0,50', '3,75'], [['1,5', '2,5', '3,5']]],
  ['Room;Area, m²\nHall;12,5', undefined, ['Room', 'Area, m²'], [['Hall', '12,5']]],
  [
    'Rooms\n\nRoom;Area\nHall;12,5',
    undefined,
    ['Rooms'],
    [
      ['Room', 'Area'],
      ['Hall', '12,5'],
    ],
  ],
  [
    'Rooms, January\nRoom;Area\nHall;12,5\nSum, rounded',
    undefined,
    ['Rooms, January'],
    [['Room', 'Area'], ['Hall', '12,5'], ['Sum, rounded']],
  ],
  ['Room;Area\nHall;12,5\nSum, rounded', undefined, ['Room', 'Area'], [['Hall', '12,5'], ['Sum, rounded']]],
  [
    'Room,Note,Area\nHall,dry\nBath,wet; warm,5',
    undefined,
    ['Room', 'Note', 'Area'],
    [
      ['Hall', 'dry'],
      ['Bath', 'wet; warm', '5'],
    ],
  ],
  [
    'Room,Note\nHall,dry; warm\nBath,wet; cold\nSum',
    undefined,
    ['Room', 'Note'],
    [['Hall', 'dry; warm'], ['Bath', 'wet; cold'], ['Sum']],
  ],
  ['Room,Note\nHall,dry; warm', undefined, ['Room', 'Note'], [['Hall', 'dry; warm']]],
  ['Room,Note\nHall,"dry; warm"', undefined, ['Room', 'Note'], [['Hall', 'dry; warm']]],
  ['a,b\tc\n1,2\t3', '\t', ['a,b', 'c'], [['1,2', '3']]],
  ['sep=;\r\na;b\r\n1;2,5', undefined, ['a', 'b'], [['1', '2,5']]],
  [
    'a;b\r\n1;2\n3;4\r\n',
    undefined,
    ['a', 'b'],
    [
      ['1', '2'],
      ['3', '4'],
    ],
  ],
  ['only\n', undefined, ['only'], []],
  ['', undefined, [], []],
])('reads %j', (text, delimiter, header, rows) => {
  const csv = new CsvText(text, delimiter);
  expect([csv.header, csv.page(0).rows, csv.rowCount]).toEqual([header, rows, rows.length]);
});
