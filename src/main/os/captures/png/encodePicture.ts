import { crc32, deflateSync } from 'node:zlib';
import type { Picture } from '../../../../shell/shell';
import { toColourRows } from './colours';
import { chooseFilter, filterRows } from './filters';

const SIGNATURE = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');
const BITS_PER_CHANNEL = 8;
const COLOUR_TYPES = { 3: 2, 4: 6 } as const;

/** Writes a PNG file. It takes seconds for a large picture, so leave it to `encodePng`. */
export function encodePicture(picture: Picture): Buffer {
  const { width, height, pixels } = picture;
  if (width < 1 || height < 1 || pixels.length !== width * height * 4) {
    throw new Error(`${pixels.length} bytes are no picture of ${width} × ${height} pixels.`);
  }
  const rows = toColourRows(picture);
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.writeUInt8(BITS_PER_CHANNEL, 8);
  header.writeUInt8(COLOUR_TYPES[rows.bytesPerPixel], 9);
  return Buffer.concat([
    SIGNATURE,
    ...chunk('IHDR', header),
    ...chunk('IDAT', deflateSync(filterRows(rows, chooseFilter(rows)))),
    ...chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): readonly Buffer[] {
  const name = Buffer.from(type, 'latin1');
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  checksum.writeUInt32BE(crc32(data, crc32(name)));
  return [length, name, data, checksum];
}
