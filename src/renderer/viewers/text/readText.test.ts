import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { readText } from './readText';

test('the lines of an old Mac file stay apart', async () => {
  vi.stubGlobal('document', { querySelector: () => null });
  const bytes = new TextEncoder().encode('one\rtwo\r\nthree');
  globalThis.dolva = fakeDolva({ fs: { readFileBuffer: async () => bytes } }).api;
  const read = await readText('/notes.txt', new AbortController().signal);
  expect(read).toEqual({ text: 'one\ntwo\r\nthree', size: bytes.length });
});
