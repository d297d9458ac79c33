import { isUtf8 } from 'node:buffer';

/** How the text of a file is written as bytes. */
export type TextEncoding = 'utf-8' | 'utf-8 with mark' | 'windows-1252';

export interface FileText {
  readonly text: string;
  readonly encoding: TextEncoding;
}

const MARK = '\uFEFF';

/** What Windows-1252 has where Latin-1 has control characters, from byte 128 on. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/**
 * Reads what CAD programs and spreadsheets write as well: on many machines that is Windows-1252. Each of its
 * bytes is a character, so whatever is no UTF-8 comes through unharmed.
 */
export function decodeText(bytes: Buffer): FileText {
  if (!isUtf8(bytes)) {
    const signs = (sign: string) => WINDOWS_SIGNS.charAt(sign.charCodeAt(0) - 0x80);
    return { text: bytes.toString('latin1').replace(/[\x80-\x9f]/g, signs), encoding: 'windows-1252' };
  }
  const text = bytes.toString('utf8');
  return text.startsWith(MARK)
    ? { text: text.slice(MARK.length), encoding: 'utf-8 with mark' }
    : { text, encoding: 'utf-8' };
}

/** Throws when the encoding lacks a character of the text. */
export function encodeText({ text, encoding }: FileText): Buffer {
  if (encoding === 'utf-8') return Buffer.from(text);
  if (encoding === 'utf-8 with mark') return Buffer.from(MARK + text);
  const latin1 = text.replace(/[\x80-\x9f\u{100}-\u{10ffff}]/gu, (sign) => {
    const place = WINDOWS_SIGNS.indexOf(sign);
    if (place === -1) throw new Error(`the file is written in Windows-1252, which has no “${sign}”`);
    return String.fromCharCode(0x80 + place);
  });
  return Buffer.from(latin1, 'latin1');
}

/** The encodings above write no text with a zero byte, and most other files have one near their beginning. */
export function looksBinary(bytes: Buffer): boolean {
  return bytes.subarray(0, 8192).includes(0);
}
