import { type LegacyEncoding, legacyEncodingFor } from '../../../shared/legacyEncodings';

export interface ZipEntry {
  /** Path inside the archive. */
  readonly name: string;
  /** Unpacked size in bytes. */
  readonly size: number;
}

/** Signatures of the records: "PK" and two more bytes each. */
const END_RECORD = 0x06054b50;
const ZIP64_LOCATOR = 0x07064b50;
const ZIP64_END_RECORD = 0x06064b50;
const FILE_HEADER = 0x02014b50;

const END_RECORD_LENGTH = 22;
const FILE_HEADER_LENGTH = 46;
const MAX_COMMENT_LENGTH = 0xffff;
/** A field holds its highest value if the number doesn't fit. The number is then in a Zip64 record. */
const BEYOND_16_BITS = 0xffff;
const BEYOND_32_BITS = 0xffffffff;

/**
 * Characters of the old code pages that browsers don't know, for the bytes from 128. Keyed by the newer encodings that
 * Windows uses for the same languages.
 */
const CODE_PAGES: Partial<Record<LegacyEncoding, string>> = {
  'windows-1250':
    'ÇüéâäůćçłëŐőîŹÄĆÉĹĺôöĽľŚśÖÜŤťŁ×čáíóúĄąŽžĘę¬źČş«»░▒▓│┤ÁÂĚŞ╣║╗╝Żż┐' +
    '└┴┬├─┼Ăă╚╔╩╦╠═╬¤đĐĎËďŇÍÎě┘┌█▄ŢŮ▀ÓßÔŃńňŠšŔÚŕŰýÝţ´\xad˝˛ˇ˘§÷¸°¨˙űŘř■\xa0',
  'windows-1252':
    'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐' +
    '└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\xad±‗¾¶§÷¸°¨·¹³²■\xa0',
  'windows-1254':
    'ÇüéâäàåçêëèïîıÄÅÉæÆôöòûùİÖÜø£ØŞşáíóúñÑĞğ¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐' +
    '└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ºªÊËÈ\ufffdÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµ\ufffd×ÚÛÙìÿ¯´\xad±\ufffd¾¶§÷¸°¨·¹³²■\xa0',
};

/**
 * Decodes a name. Windows writes most names with umlauts or accents in an old code page instead of UTF-8.
 */
function nameOf(bytes: Uint8Array, language: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const encoding = legacyEncodingFor(language);
    const codePage = CODE_PAGES[encoding];
    // Russian has an old code page that browsers know, and most other languages have always had only one.
    if (!codePage) return new TextDecoder(encoding === 'windows-1251' ? 'ibm866' : encoding).decode(bytes);
    return Array.from(bytes, (byte) =>
      byte < 0x80 ? String.fromCharCode(byte) : codePage.charAt(byte - 0x80),
    ).join('');
  }
}

/**
 * Returns the files of an archive, sorted by name. Reads only the directory and unpacks nothing. `language` is that of
 * the system, such as "tr".
 */
export function listZipEntries(bytes: Uint8Array, language = ''): readonly ZipEntry[] {
  try {
    const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    const { compare } = new Intl.Collator();
    return readCentralDirectory(data, language).sort((a, b) => compare(a.name, b.name));
  } catch (error) {
    // A field points beyond the end of the file.
    throw error instanceof RangeError ? new Error('Could not read this zip archive') : error;
  }
}

function readCentralDirectory(data: DataView, language: string): ZipEntry[] {
  const { count, start } = findCentralDirectory(data);
  const entries: ZipEntry[] = [];
  let at = start;
  let read = 0;
  for (; read < count && at + FILE_HEADER_LENGTH <= data.byteLength; read++) {
    if (data.getUint32(at, true) !== FILE_HEADER) break;
    const nameStart = at + FILE_HEADER_LENGTH;
    const nameLength = data.getUint16(at + 28, true);
    const extraStart = nameStart + nameLength;
    const extraEnd = extraStart + data.getUint16(at + 30, true);
    const name = nameOf(new Uint8Array(data.buffer, data.byteOffset + nameStart, nameLength), language);
    const size = data.getUint32(at + 24, true);
    if (name !== '' && !name.endsWith('/')) {
      entries.push({
        name,
        size: size === BEYOND_32_BITS ? zip64EntrySize(data, extraStart, extraEnd) : size,
      });
    }
    at = extraEnd + data.getUint16(at + 32, true);
  }
  // The directory is not at its position. Returning no entries would make the archive look empty.
  if (read === 0 && count > 0) throw new RangeError();
  return entries;
}

interface CentralDirectory {
  /** Number of file headers. */
  readonly count: number;
  readonly start: number;
}

function findCentralDirectory(data: DataView): CentralDirectory {
  const end = findEndOfCentralDirectory(data);
  if (end === null) throw new Error('This file is not a zip archive');
  const count = data.getUint16(end + 10, true);
  const start = data.getUint32(end + 16, true);
  if (count !== BEYOND_16_BITS && start !== BEYOND_32_BITS) return { count, start };

  const locator = findZip64Locator(data, end);
  const record = locator === null ? null : number64(data, locator + 8);
  if (record === null || data.getUint32(record, true) !== ZIP64_END_RECORD) {
    throw new Error('This zip uses Zip64 and could not be listed');
  }
  return { count: number64(data, record + 32), start: number64(data, record + 48) };
}

/** Returns the last offset with a signature, searching from `from` back to `to`. */
function findBackwards(data: DataView, signature: number, from: number, to: number): number | null {
  for (let at = from; at >= Math.max(0, to); at--) if (data.getUint32(at, true) === signature) return at;
  return null;
}

function findEndOfCentralDirectory(data: DataView): number | null {
  const last = data.byteLength - END_RECORD_LENGTH;
  return findBackwards(data, END_RECORD, last, last - MAX_COMMENT_LENGTH);
}

function findZip64Locator(data: DataView, end: number): number | null {
  return findBackwards(data, ZIP64_LOCATOR, end - 4, end - 20);
}

/**
 * Returns the size of a file from the extra field of its header, which is a list of blocks that each have an
 * id and a length.
 */
function zip64EntrySize(data: DataView, start: number, end: number): number {
  for (let at = start; at + 4 <= end; at += 4 + data.getUint16(at + 2, true)) {
    if (data.getUint16(at, true) === 0x0001 && at + 12 <= end) return number64(data, at + 4);
  }
  return BEYOND_32_BITS;
}

function number64(data: DataView, at: number): number {
  return Number(data.getBigUint64(at, true));
}
