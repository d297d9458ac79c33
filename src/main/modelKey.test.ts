import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { readModelKey } from './modelKey';

test('the key is read from a pipe, and reported if it is missing', async () => {
  const piped = (...pieces: readonly string[]) => Readable.from(pieces) as unknown as typeof process.stdin;
  expect(await readModelKey(piped('sk-', 'key\n'))).toBe('sk-key');
  await expect(readModelKey(piped('\n'))).rejects.toThrow('no key came');
});
