import { open, unlink, writeFile } from 'node:fs/promises';

/** Large files come in pieces, so that nobody has to put them together. */
export type FileContent = Uint8Array | Iterable<Uint8Array>;

const WRITTEN_AT_ONCE = 1024 * 1024;

/**
 * Writes a file that must not exist yet, so that one made by another program meanwhile is never touched.
 * A file that could not be written whole is taken away again.
 */
export async function writeNewFile(path: string, content: FileContent): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await writeFile(file, content instanceof Uint8Array ? content : joined(content));
    // Some disks tell only now that they are full, and whoever renames the file relies on its content.
    await file.sync();
  } catch (error) {
    await file.close().catch(() => {});
    await unlink(path).catch(() => {});
    throw error;
  }
  await file.close();
}

/** Each write waits for its turn, which for hundreds of small pieces takes longer than the disk. */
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
