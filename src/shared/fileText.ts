/** How the text of a file is written as bytes. */
export type TextEncoding = 'utf-8' | 'utf-8 with mark' | 'utf-16le' | 'utf-16be' | 'windows-1252';

export interface FileText {
  readonly text: string;
  readonly encoding: TextEncoding;
}

// Browsers and Node both have them, but neither's types are known here.
declare const TextDecoder: new (
  label: string,
  options?: { readonly fatal: boolean },
) => { decode(bytes: Uint8Array, options?: { readonly stream: boolean }): string };
declare const TextEncoder: new () => { encode(text: string): Uint8Array<ArrayBuffer> };

const MARK = '\uFEFF';
const PROBED_BYTES = 8192;

/** What Windows-1252 has where Latin-1 has control characters, from byte 128 on. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/**
 * Reads what CAD programs and spreadsheets write as well: schedules from Revit are UTF-16, and on many machines
 * the rest is Windows-1252. Each byte of that is a character, so whatever is no UTF-8 comes through unharmed. Of
 * a part of a file the last character may be cut in two, and is left out.
 */
export function decodeText(bytes: Uint8Array, isPart = false): FileText {
  const encoding = encodingByMark(bytes);
  try {
    const label = encoding === 'utf-8 with mark' ? 'utf-8' : encoding;
    const isUtf8 = label === 'utf-8';
    return { text: new TextDecoder(label, { fatal: isUtf8 }).decode(bytes, { stream: isPart }), encoding };
  } catch {
    const signs = (sign: string) => WINDOWS_SIGNS.charAt(sign.charCodeAt(0) - 0x80);
    // Some decoders take the one for the other.
    const text = new TextDecoder('windows-1252').decode(bytes).replace(/[\x80-\x9f]/g, signs);
    return { text, encoding: 'windows-1252' };
  }
}

/** Throws when the encoding lacks a character of the text. */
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
      for (let at = 0; at < units.length; at += 1) {
        view.setUint16(2 * at, units.charCodeAt(at), encoding === 'utf-16le');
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
 * Whether a file holds no text: most such files have a zero byte near their beginning. Of texts, only UTF-16 has
 * any, but never two for one character. SKP files begin like UTF-16, too.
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
  const place = WINDOWS_SIGNS.indexOf(sign);
  if (place === -1) throw new Error(`the file is written in Windows-1252, which has no “${sign}”`);
  return 0x80 + place;
}
