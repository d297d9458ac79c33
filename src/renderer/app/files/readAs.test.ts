import { CFB } from '@e965/xlsx';
import { expect, test, vi } from 'vitest';
import { readAs } from './readAs';

function compoundFileWith(part: string): Uint8Array {
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, part, Buffer.alloc(5000));
  return CFB.write(file, { type: 'buffer' }) as Uint8Array;
}

test.each([
  ['/EncryptedPackage', 'not a package', 'This Word file is protected by a password.'],
  ['/Workbook', 'File is password-protected', 'This Word file is protected by a password.'],
  ['/WordDocument', 'not a package', 'This Word file can’t be read. It is damaged or incomplete.'],
])('message for a file that contains "%s" and fails with "%s"', async (part, failure, message) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const reading = readAs('Word', compoundFileWith(part), () => {
    throw new Error(failure);
  });
  await expect(reading).rejects.toThrow(message);
});

test('a damaged file is reported even if a library has transferred its bytes to a worker', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const bytes = new Uint8Array([1, 2, 3]);
  const reading = readAs('PDF', bytes, () => {
    structuredClone(bytes, { transfer: [bytes.buffer] });
    throw new Error('Invalid PDF structure.');
  });
  await expect(reading).rejects.toThrow('This PDF file can’t be read. It is damaged or incomplete.');
});
