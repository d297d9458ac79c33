import { expect, test } from 'vitest';
import { inUtf8 } from './inUtf8';

const FILE = "ISO-10303-21;\n#1=IFCWALL($,$,'Außenwand Süd');";

test.each([
  ['UTF-8', Buffer.from(FILE)],
  ['Windows-1252', Buffer.from(FILE, 'latin1')],
  ['UTF-16', Buffer.from(`\uFEFF${FILE}`, 'utf16le')],
])('names in a file in %s keep their umlauts', (_encoding, bytes) => {
  expect(Buffer.from(inUtf8(bytes, 'de')).toString()).toBe(FILE);
});
