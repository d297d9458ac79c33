import { type LegacyEncoding, legacyBytesOf, legacyDecoder, legacyEncodingFor } from './legacyEncodings';

/** Encoding of a text file. "With mark" means that the file starts with a byte order mark. */
export type TextEncoding = 'utf-8' | 'utf-8 with mark' | 'utf-16le' | 'utf-16be' | LegacyEncoding;

export interface FileText {
  readonly text: string;
  readonly encoding: TextEncoding;
}

interface DecodeOptions {
  /** Whether the bytes are only the beginning of a file. An incomplete last character is then left out. */
  readonly isPart?: boolean;
  /** Language of the system, such as "pl". Texts without Unicode are first read as Windows writes them there. */
  readonly language?: string;
}

const MARK = '\uFEFF';
const PROBED_BYTES = 8192;

/**
 * Decodes a text file. Besides UTF-8 it supports UTF-16, which Revit uses for schedules, and the encodings
 * that many other programs on Windows use. In Windows-1252 every byte is a character, so any other content
 * survives reading and writing.
 */
export function decodeText(
  bytes: Uint8Array,
  { isPart = false, language = '' }: DecodeOptions = {},
): FileText {
  const encoding = encodingByMark(bytes);
  const stream = { stream: isPart };
  if (encoding.startsWith('utf-16')) {
    return { text: new TextDecoder(encoding).decode(bytes, stream), encoding };
  }
  try {
    return { text: new TextDecoder('utf-8', { fatal: true }).decode(bytes, stream), encoding };
  } catch {
    const text = new TextDecoder('utf-8').decode(bytes, stream);
    if (encoding === 'utf-8 with mark' || isNearlyWhole(text)) return { text, encoding };
  }
  const likely = legacyEncodingFor(language);
  try {
    return { text: legacyDecoder(likely)(bytes, isPart), encoding: likely };
  } catch {
    return { text: legacyDecoder('windows-1252')(bytes, isPart), encoding: 'windows-1252' };
  }
}

/**
 * Whether a text is UTF-8 with a few wrong bytes. In other encodings, special characters are hardly ever
 * valid in UTF-8.
 */
function isNearlyWhole(text: string): boolean {
  const wrong = text.match(/\uFFFD/g)?.length ?? 0;
  const right = text.match(/[^\0-\x7f\uFFFD]/g)?.length ?? 0;
  return 2 * wrong <= right;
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
    default:
      return legacyBytesOf(text, encoding);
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
