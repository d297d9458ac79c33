import { type FileHandle, open } from 'node:fs/promises';

const SIGNATURE = Buffer.from('ROF FDB ', 'latin1');
/** Beginning of the record that each save adds, anywhere in the file. */
const MARKER = Buffer.from('ffba0d826fd47cd743ffbec2f8c75b687d63', 'hex');
const RECORD_BYTES = 68;
/** Maximum length in bytes of an encoded record, rounded up. */
const ENCODED_BYTES = 81;
const WINDOW_BYTES = 4 * 1024 * 1024;

const VERSION_AT = 48;
const STAMP_AT = 64;

interface SaveRecord {
  readonly version: number;
  /** Increases with each save. */
  readonly stamp: number;
}

/**
 * Returns the version of Archicad that last saved a project, or null if the file doesn't contain it. The
 * newest record may be anywhere, so the whole file is read in blocks, however large it is.
 */
export async function projectFileVersion(path: string): Promise<number | null> {
  const file = await open(path, 'r').catch(() => null);
  if (!file) return null;
  try {
    return (await newestSave(file))?.version ?? null;
  } catch {
    return null;
  } finally {
    await file.close().catch(() => {});
  }
}

async function newestSave(file: FileHandle): Promise<SaveRecord | null> {
  const buffer = Buffer.allocUnsafe(WINDOW_BYTES + ENCODED_BYTES);
  let newest: SaveRecord | null = null;
  let carried = 0;
  for (let isFirst = true; ; isFirst = false) {
    const { bytesRead } = await file.read(buffer, carried, WINDOW_BYTES, null);
    const window = buffer.subarray(0, carried + bytesRead);
    if (isFirst && !window.subarray(0, SIGNATURE.length).equals(SIGNATURE)) return null;
    const hasEnded = bytesRead === 0;
    for (let at = window.indexOf(MARKER); at >= 0; at = window.indexOf(MARKER, at + 1)) {
      // The record may be cut off at the end of this block, so it is read with the next one.
      if (!hasEnded && at + ENCODED_BYTES > window.length) break;
      const save = readSave(window.subarray(at, at + ENCODED_BYTES));
      if (save && save.stamp >= (newest?.stamp ?? 0)) newest = save;
    }
    if (hasEnded) return newest;
    carried = Math.min(window.length, ENCODED_BYTES);
    buffer.copyWithin(0, window.length - carried, window.length);
  }
}

function readSave(encoded: Buffer): SaveRecord | null {
  const record = withZeros(encoded);
  if (!record) return null;
  const version = Math.floor(record.readUInt32LE(VERSION_AT) / 1000);
  return version >= 9 && version <= 99 ? { version, stamp: record.readUInt32LE(STAMP_AT) } : null;
}

/**
 * Restores the omitted zero bytes. Before each group of eight bytes is a byte whose bits show which of them
 * are present.
 */
function withZeros(encoded: Buffer): Buffer | null {
  const record = Buffer.alloc(RECORD_BYTES);
  let from = 0;
  let flags: number | undefined;
  for (let to = 0; to < RECORD_BYTES; to++) {
    if (to % 8 === 0) flags = encoded[from++];
    if (flags === undefined) return null;
    if ((flags & (1 << (to % 8))) === 0) continue;
    const byte = encoded[from++];
    if (byte === undefined) return null;
    record[to] = byte;
  }
  return record;
}
