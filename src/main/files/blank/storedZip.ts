import { crc32 } from 'node:zlib';

export interface ZipPart {
  readonly name: string;
  readonly data: string | Uint8Array;
}

const VERSION = 20;
const UTF8_NAMES = 0x0800;
const STORED = 0;

/** Returns a ZIP archive without compression, which is sufficient for small files. */
export function buildStoredZip(parts: readonly ZipPart[], time = new Date()): Buffer {
  const stamp = dosStamp(time);
  const records: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const part of parts) {
    const name = Buffer.from(part.name);
    const data = Buffer.from(part.data);
    // These fields appear before the data and again in the directory at the end.
    const about = Buffer.alloc(26);
    about.writeUInt16LE(VERSION, 0);
    about.writeUInt16LE(UTF8_NAMES, 2);
    about.writeUInt16LE(STORED, 4);
    about.writeUInt16LE(stamp.time, 6);
    about.writeUInt16LE(stamp.date, 8);
    about.writeUInt32LE(crc32(data), 10);
    about.writeUInt32LE(data.length, 14);
    about.writeUInt32LE(data.length, 18);
    about.writeUInt16LE(name.length, 22);
    records.push(signature('PK\x03\x04'), about, name, data);

    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    directory.push(signature('PK\x01\x02'), uint16(VERSION), about, place, name);
    offset += 4 + about.length + name.length + data.length;
  }
  const directorySize = directory.reduce((size, piece) => size + piece.length, 0);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(parts.length, 4);
  end.writeUInt16LE(parts.length, 6);
  end.writeUInt32LE(directorySize, 8);
  end.writeUInt32LE(offset, 12);
  return Buffer.concat([...records, ...directory, signature('PK\x05\x06'), end]);
}

function signature(text: string): Buffer {
  return Buffer.from(text, 'latin1');
}

function uint16(value: number): Buffer {
  const bytes = Buffer.alloc(2);
  bytes.writeUInt16LE(value);
  return bytes;
}

/**
 * Returns the local time in the format of ZIP files, with a resolution of two seconds. Years start at 1980.
 */
function dosStamp(time: Date): { readonly time: number; readonly date: number } {
  const year = Math.max(time.getFullYear(), 1980) - 1980;
  return {
    time: (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1),
    date: (year << 9) | ((time.getMonth() + 1) << 5) | time.getDate(),
  };
}
