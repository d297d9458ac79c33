/** Encoding of a text file. "With mark" means that the file starts with a byte order mark. */
export type TextEncoding = 'utf-8' | 'utf-8 with mark' | 'utf-16le' | 'utf-16be' | 'windows-1252';

export interface FileText {
  readonly text: string;
  readonly encoding: TextEncoding;
}

// Browsers and Node both provide these classes, but the shared code includes the types of neither.
declare const TextDecoder: new (
  label: string,
  options?: { readonly fatal: boolean },
) => { decode(bytes: Uint8Array, options?: { readonly stream: boolean }): string };
declare const TextEncoder: new () => { encode(text: string): Uint8Array<ArrayBuffer> };

const MARK = '\uFEFF';
const PROBED_BYTES = 8192;

/** Characters of Windows-1252 for the bytes from 128 to 159, which are control characters in Latin-1. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/**
 * Decodes a text file. Besides UTF-8 it supports UTF-16, which Revit uses for schedules, and Windows-1252,
 * which many other programs on Windows use. In Windows-1252 every byte is a character, so any other content
 * survives reading and writing. If `bytes` is only part of a file, an incomplete last character is left out.
 */
export function decodeText(bytes: Uint8Array, isPart = false): FileText {
  const encoding = encodingByMark(bytes);
  try {
    const label = encoding === 'utf-8 with mark' ? 'utf-8' : encoding;
    const isUtf8 = label === 'utf-8';
    return { text: new TextDecoder(label, { fatal: isUtf8 }).decode(bytes, { stream: isPart }), encoding };
  } catch {
    const signs = (sign: string) => WINDOWS_SIGNS.charAt(sign.charCodeAt(0) - 0x80);
    // Some decoders treat Windows-1252 as Latin-1.
    const text = new TextDecoder('windows-1252').decode(bytes).replace(/[\x80-\x9f]/g, signs);
    return { text, encoding: 'windows-1252' };
  }
}

/** Encodes a text for its file. Throws if the encoding lacks one of its characters. */
export function encodeText({ text, encoding }: FileText): Uint8Array {
  switch (encoding) {
    case 'utf-8':
      return new TextEncoder().encode(text);
    case 'utf-8 with mark':
      return new TextEncoder().encode(MARK + text);
    case 'utf-16le':
    case 'utf-16be': {
      const units = MARK + text;
      const view = new DataView(new ArrayBuffer(2 * units.length));
      for (let index = 0; index < units.length; index += 1) {
        view.setUint16(2 * index, units.charCodeAt(index), encoding === 'utf-16le');
      }
      return new Uint8Array(view.buffer);
    }
    case 'windows-1252':
      return Uint8Array.from(text.match(/./gsu) ?? [], windowsByteOf);
    default:
      return encoding satisfies never;
  }
}

/**
 * Whether a file contains something other than text. Most binary files have a zero byte near their start.
 * UTF-16 text has zero bytes too, but never two for the same character. The encoding alone isn't enough,
 * because SKP files also start like UTF-16.
 */
export function looksBinary(bytes: Uint8Array): boolean {
  const beginning = bytes.subarray(0, PROBED_BYTES);
  const encoding = encodingByMark(bytes);
  if (!encoding.startsWith('utf-16')) return beginning.includes(0);
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(beginning, { stream: true }).includes('\0');
  } catch {
    return true;
  }
}

function encodingByMark([first, second, third]: Uint8Array): TextEncoding {
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  return first === 0xef && second === 0xbb && third === 0xbf ? 'utf-8 with mark' : 'utf-8';
}

function windowsByteOf(sign: string): number {
  const code = sign.codePointAt(0) ?? 0;
  if (code < 0x80 || (code >= 0xa0 && code <= 0xff)) return code;
  const index = WINDOWS_SIGNS.indexOf(sign);
  if (index === -1) throw new Error(`the file is written in Windows-1252, which has no “${sign}”`);
  return 0x80 + index;
}
