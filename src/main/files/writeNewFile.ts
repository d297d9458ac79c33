import { open, unlink, writeFile } from 'node:fs/promises';

/** Content of a file. Large files can be given in pieces, so that they needn't be joined in memory. */
export type FileContent = Uint8Array | Iterable<Uint8Array>;

const WRITTEN_AT_ONCE = 1024 * 1024;

/**
 * Writes a new file. Fails if the file exists, so that a file created by another program in the meantime is
 * never changed. Deletes the file if it could not be written completely.
 */
export async function writeNewFile(path: string, content: FileContent): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await writeFile(file, content instanceof Uint8Array ? content : joined(content));
    // Some file systems report a full disk only at this point, and callers that rename the file rely on its
    // content.
    await file.sync();
  } catch (error) {
    await file.close().catch(() => {});
    await unlink(path).catch(() => {});
    throw error;
  }
  await file.close();
}

/**
 * Joins small pieces to larger ones. Writing hundreds of small pieces one after another takes longer than the
 * disk needs.
 */
function* joined(content: Iterable<Uint8Array>): Generator<Uint8Array> {
  let pieces: Uint8Array[] = [];
  let size = 0;
  for (const piece of content) {
    pieces.push(piece);
    size += piece.length;
    if (size < WRITTEN_AT_ONCE) continue;
    yield Buffer.concat(pieces);
    pieces = [];
    size = 0;
  }
  yield Buffer.concat(pieces);
}
