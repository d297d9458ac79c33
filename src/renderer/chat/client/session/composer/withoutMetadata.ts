/*
 * Cameras write into a picture where it was taken, when, and the number of the camera. The functions below
 * remove that without changing any pixel: only the orientation, colour profiles and animations are kept.
 */

/** Returns a copy of a picture without the data about its origin. Other files are returned unchanged. */
export function withoutMetadata(file: Uint8Array): Uint8Array {
  if (startsWith(file, 0, '\xff\xd8')) return cleanJpeg(file);
  if (startsWith(file, 0, '\x89PNG')) return cleanPng(file);
  if (startsWith(file, 0, 'RIFF') && startsWith(file, 8, 'WEBP')) return cleanWebp(file);
  return file;
}

function cleanJpeg(file: Uint8Array): Uint8Array {
  const view = viewOf(file);
  const parts: Uint8Array[] = [file.subarray(0, 2)];
  let at = 2;
  // The end may be missing. Browsers then show what is there.
  while (at + 4 <= file.length) {
    const marker = view.getUint16(at);
    // Whatever follows the end of the picture is for the camera's own programs.
    if (marker === 0xffd9) break;
    // A marker may be preceded by bytes that mean nothing.
    if (marker < 0xffc0 || marker === 0xffff) {
      at++;
      continue;
    }
    const end = at + 2 + view.getUint16(at + 2);
    const content = file.subarray(at + 4, end);
    const isExif = marker === 0xffe1 && startsWith(content, 0, 'Exif\0\0');
    const orientation = isExif ? orientationOf(content.subarray(6)) : 1;
    if (orientation !== 1) {
      const exif = joined([bytes('Exif\0\0'), exifOf(orientation)]);
      parts.push(bytes('\xff\xe1\0'), Uint8Array.of(exif.length + 2), exif);
    }
    // The header, the colour profile and the colour model are needed to draw the picture.
    const isNeeded =
      marker === 0xffe0 ||
      (marker === 0xffe2 && startsWith(content, 0, 'ICC_PROFILE')) ||
      (marker === 0xffee && startsWith(content, 0, 'Adobe'));
    const isExtra = (marker >= 0xffe0 && marker <= 0xffef) || marker === 0xfffe;
    const next = marker === 0xffda ? endOfScan(file, end) : end;
    if (isNeeded || !isExtra) parts.push(file.subarray(at, next));
    at = next;
  }
  return joined([...parts, bytes('\xff\xd9')]);
}

/** Returns the position of the first marker after compressed data. */
function endOfScan(file: Uint8Array, start: number): number {
  for (let at = start; at < file.length - 1; at++) {
    const next = file[at + 1] ?? 0;
    // Escaped bytes and restart marks belong to the data.
    if (file[at] === 0xff && next !== 0 && next !== 0xff && !(next >= 0xd0 && next <= 0xd7)) return at;
  }
  return file.length;
}

function cleanPng(file: Uint8Array): Uint8Array {
  const view = viewOf(file);
  const parts = [file.subarray(0, 8)];
  for (let at = 8; at + 12 <= file.length; ) {
    const end = at + 12 + view.getUint32(at);
    const name = String.fromCharCode(...file.subarray(at + 4, at + 8));
    const orientation = name === 'eXIf' ? orientationOf(file.subarray(at + 8, end - 4)) : 1;
    if (orientation !== 1) parts.push(pngChunk('eXIf', exifOf(orientation)));
    if (!/^(?:eXIf|tEXt|zTXt|iTXt|tIME)$/.test(name)) parts.push(file.subarray(at, end));
    if (name === 'IEND') break;
    at = end;
  }
  return joined(parts);
}

function cleanWebp(file: Uint8Array): Uint8Array {
  const view = viewOf(file);
  const parts: Uint8Array[] = [];
  const length = Math.min(file.length, 8 + view.getUint32(4, true));
  for (let at = 12; at + 8 <= length; ) {
    const size = view.getUint32(at + 4, true);
    // Each chunk has an even length.
    const end = at + 8 + size + (size % 2);
    const name = String.fromCharCode(...file.subarray(at, at + 4));
    const content = file.subarray(at + 8, at + 8 + size);
    if (name === 'EXIF') {
      // Some programs write the same header as in a JPEG.
      const orientation = orientationOf(startsWith(content, 0, 'Exif\0\0') ? content.subarray(6) : content);
      const exif = exifOf(orientation);
      parts.push(bytes('EXIF'), littleEndian(exif.length), exif);
    } else if (name !== 'XMP ') {
      const chunk = file.slice(at, end);
      // A flag says that the removed chunk exists.
      if (name === 'VP8X') chunk[8] = (chunk[8] ?? 0) & ~0x04;
      parts.push(chunk);
    }
    at = end;
  }
  const content = joined([bytes('WEBP'), ...parts]);
  return joined([bytes('RIFF'), littleEndian(content.length), content]);
}

/** Returns the orientation in Exif data, from 1 to 8. The value 1 needs no change. */
function orientationOf(exif: Uint8Array): number {
  const view = viewOf(exif);
  const isLittle = startsWith(exif, 0, 'II');
  try {
    const start = view.getUint32(4, isLittle);
    for (let entry = 0; entry < view.getUint16(start, isLittle); entry++) {
      const at = start + 2 + entry * 12;
      if (view.getUint16(at, isLittle) !== 0x0112) continue;
      const orientation = view.getUint16(at + 8, isLittle);
      return orientation >= 1 && orientation <= 8 ? orientation : 1;
    }
  } catch {
    // Browsers ignore damaged Exif data as well.
  }
  return 1;
}

/** Returns Exif data that contains only an orientation. */
function exifOf(orientation: number): Uint8Array {
  return bytes(
    `MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0${String.fromCharCode(orientation)}\0\0\0\0\0\0`,
  );
}

function pngChunk(name: string, content: Uint8Array): Uint8Array {
  const named = joined([bytes(name), content]);
  const chunk = new Uint8Array(named.length + 8);
  chunk.set(named, 4);
  viewOf(chunk).setUint32(0, content.length);
  viewOf(chunk).setUint32(named.length + 4, checksum(named));
  return chunk;
}

/** Returns the checksum that PNG requires (CRC-32). */
function checksum(content: Uint8Array): number {
  let sum = ~0;
  for (const byte of content) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum >>> 0;
}

const bytes = (characters: string) => Uint8Array.from(characters, (character) => character.charCodeAt(0));

const viewOf = (file: Uint8Array) => new DataView(file.buffer, file.byteOffset, file.byteLength);

const startsWith = (file: Uint8Array, at: number, start: string) =>
  bytes(start).every((byte, index) => file[at + index] === byte);

function littleEndian(size: number): Uint8Array {
  const field = new Uint8Array(4);
  viewOf(field).setUint32(0, size, true);
  return field;
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
