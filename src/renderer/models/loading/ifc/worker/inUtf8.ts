import { decodeText } from '../../../../../shared/fileText';

/** Size in bytes of the parts that are checked. Decoding a large file at once would take much memory. */
const CHECKED_BYTES = 4 * 1024 * 1024;

/**
 * Returns an IFC file in UTF-8, as the reader expects it. Some programs write UTF-16 or the encoding of the
 * system's language instead, although the format allows neither.
 */
export function inUtf8(bytes: Uint8Array, language: string): Uint8Array {
  const decoder = new TextDecoder('utf-8', { fatal: true });
  try {
    for (let start = 0; start < bytes.length; start += CHECKED_BYTES) {
      decoder.decode(bytes.subarray(start, start + CHECKED_BYTES), { stream: true });
    }
    return bytes;
  } catch {
    return new TextEncoder().encode(decodeText(bytes, { language }).text);
  }
}
