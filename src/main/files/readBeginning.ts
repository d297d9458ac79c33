import { open } from 'node:fs/promises';

/** Reads at most the given number of bytes from the beginning of a file. */
export async function readBeginning(path: string, length: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
