import { expect, test } from 'vitest';
import { decodeText, isBinary } from './textBytes';

const utf16 = Buffer.from('\ufeffTür\t900', 'utf16le');

test.each([
  ['UTF-8 with its mark', Buffer.from('\ufeffTür\t900'), 'Tür\t900'],
  ['UTF-16', utf16, 'Tür\t900'],
  ['UTF-16 the other way round', Buffer.from(utf16).swap16(), 'Tür\t900'],
  ['bytes that are no characters', Buffer.from([0x41, 0xfc, 0x42]), 'A\ufffdB'],
])('reads %s', (_name, bytes, text) => {
  expect(decodeText(bytes)).toBe(text);
  expect(isBinary(bytes)).toBe(false);
});

test('knows binary files by a zero among their first bytes', () => {
  const file = Buffer.alloc(9000, 'x').fill(0, 8000);
  expect(isBinary(file)).toBe(false);
  expect(isBinary(file.fill(0, 7999))).toBe(true);
});
