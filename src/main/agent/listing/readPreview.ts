import { type FileHandle, open } from 'node:fs/promises';
import { looksBinary } from '../../../shared/fileText';
import { decodeUserText } from '../../files/systemText';

const PREVIEW_LENGTH = 2000;

/** Returns the beginning of a text file, or undefined if the file can't be read or contains no text. */
export async function readPreview(path: string, buffer: Buffer): Promise<string | undefined> {
  let file: FileHandle | undefined;
  try {
    file = await open(path);
    const { bytesRead } = await file.read(buffer, 0, buffer.length, 0);
    const bytes = buffer.subarray(0, bytesRead);
    if (looksBinary(bytes)) return undefined;
    const text = decodeUserText(bytes, true).text.slice(0, PREVIEW_LENGTH);
    // Removes half of a surrogate pair at the end, because some JSON parsers reject it.
    return text.replace(/[\ud800-\udbff]$/, '');
  } catch {
    return undefined;
  } finally {
    await file?.close();
  }
}
