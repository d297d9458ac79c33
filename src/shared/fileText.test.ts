import { expect, test } from 'vitest';
import { decodeText, encodeText, looksBinary } from './fileText';

const utf16 = Buffer.from('\ufeffTür\t900 €', 'utf16le');

test.each([
  ['utf-8', Buffer.from('Tür\t900 €')],
  ['utf-8 with mark', Buffer.from('\ufeffTür\t900 €')],
  ['utf-16le', utf16],
  ['utf-16be', Buffer.from(utf16).swap16()],
  ['windows-1252', Buffer.from('T\xfcr\t900 \x80', 'latin1')],
])('reads and writes %s', (encoding, bytes) => {
  const read = decodeText(bytes);
  expect(read).toEqual({ text: 'Tür\t900 €', encoding });
  expect(Buffer.from(encodeText(read))).toEqual(bytes);
  expect(looksBinary(bytes)).toBe(false);
});

test('an incomplete character at the end of a part doesn’t change the encoding', () => {
  const part = Buffer.from('Tür 900 €').subarray(0, -1);
  expect(decodeText(part, { isPart: true })).toEqual({ text: 'Tür 900 ', encoding: 'utf-8' });
  expect(decodeText(part).encoding).toBe('windows-1252');
});

test.each([
  ['zeros', Buffer.alloc(4)],
  // The bytes contain half of a surrogate pair.
  ['compressed data', Buffer.from([0x12, 0xd8, 0x41, 0x00])],
])('a file of %s is binary even if it starts like UTF-16', (_content, data) => {
  expect(looksBinary(Buffer.concat([utf16, data]))).toBe(true);
});

test('recognises binary files by a zero among their first bytes', () => {
  const file = Buffer.alloc(9000, 'x').fill(0, 8192);
  expect(looksBinary(file)).toBe(false);
  expect(looksBinary(file.fill(0, 8191))).toBe(true);
});

test.each([
  ['pl', 'Łazienka ąęß', 'a3617a69656e6b6120b9eadf'],
  ['ru-RU', 'Кухня', 'caf3f5edff'],
  ['el', 'Κουζίνα', 'caeff5e6dfede1'],
  ['tr', 'Banyo ğış', '42616e796f20f0fdfe'],
  ['ja-JP', '台所 髙①', '91e48f8a20fbfc8740'],
  ['zh-CN', '厨房', 'b3f8b7bf'],
  ['zh-Hant-TW', '廚房', 'bc70a9d0'],
  ['ko', '부엌', 'bacebefd'],
  ['de-DE', 'Küche', '4bfc636865'],
  // German text isn't valid in Shift-JIS.
  ['ja', 'Küche', '4bfc636865'],
])('on a system in %s, “%s” is read and written as Windows does', (language, text, hex) => {
  const bytes = Buffer.from(hex, 'hex');
  const read = decodeText(bytes, { language });
  expect(read.text).toBe(text);
  expect(Buffer.from(encodeText(read))).toEqual(bytes);
});

test('UTF-8 with a wrong byte stays readable', () => {
  const file = Buffer.concat([Buffer.from('Küche, Tür '), Buffer.from([0xff]), Buffer.from(' Fläche')]);
  expect(decodeText(file, { language: 'ru' })).toEqual({
    text: 'Küche, Tür \uFFFD Fläche',
    encoding: 'utf-8',
  });
});
