import { open } from 'node:fs/promises';

const WINDOW_BYTES = 32 * 1024 * 1024;

const utf16 = (text: string): Buffer => Buffer.from(text, 'utf16le').swap16();
const ENDING = utf16('.gsm');

/**
 * Returns the bytes with which a container lists a library part: the length of the file name, followed by the
 * name.
 */
function patternOf(name: string): Buffer {
  const file = `${name}.gsm`;
  const length = Buffer.alloc(4);
  length.writeUInt32BE(file.length);
  return Buffer.concat([length, utf16(file)]);
}

/**
 * Returns which of the library parts a container has. Only its bytes are searched, because unpacking it takes
 * minutes.
 */
export async function partsInContainer(
  path: string,
  names: readonly string[],
  windowBytes = WINDOW_BYTES,
): Promise<ReadonlySet<string>> {
  const found = new Set<string>();
  const patterns = names.map((name) => ({ name, pattern: patternOf(name) }));
  const longest = Math.max(0, ...patterns.map(({ pattern }) => pattern.length));
  const file = await open(path);
  try {
    const buffer = Buffer.allocUnsafe(Math.max(windowBytes, 2 * longest));
    for (let start = 0; found.size < names.length; start += buffer.length - longest) {
      const { bytesRead } = await file.read(buffer, 0, buffer.length, start);
      const bytes = buffer.subarray(0, bytesRead);
      // All names end with the same extension, so a single search finds all of them.
      for (let at = bytes.indexOf(ENDING); at >= 0; at = bytes.indexOf(ENDING, at + 1)) {
        const end = at + ENDING.length;
        for (const { name, pattern } of patterns) {
          if (end >= pattern.length && bytes.subarray(end - pattern.length, end).equals(pattern))
            found.add(name);
        }
      }
      if (bytesRead < buffer.length) break;
    }
  } finally {
    await file.close();
  }
  return found;
}
