import { encodeText, type FileText, type TextEncoding } from '../../../../shared/fileText';
import { extensionOf } from '../../../files/paths';
import { lineBreakOf } from './lineBreaks';

const isAscii = (text: string): boolean => /^[\0-\x7f]*$/.test(text);

/** Without a byte order mark, Excel doesn't recognise the UTF-8 of a CSV file. */
const unicodeFor = (path: string): TextEncoding =>
  extensionOf(path) === 'csv' ? 'utf-8 with mark' : 'utf-8';

/** Returns the encoding for a changed text. A file without special characters can still choose. */
export function encodingFor(path: string, former: FileText, text: string): TextEncoding {
  const isUndecided = former.encoding === 'utf-8' && isAscii(former.text) && !isAscii(text);
  return isUndecided ? unicodeFor(path) : former.encoding;
}

/**
 * Encodes the whole new text of a file, whose lines end with "\n". An existing file keeps its line breaks and
 * its encoding, unless that encoding lacks a character.
 */
export function encodeNewText(path: string, former: FileText | null, content: string): Uint8Array {
  // Windows runs some scripts wrongly if their lines don't end with CRLF.
  const usual = /\.(?:bat|cmd)$/i.test(path) ? '\r\n' : '\n';
  const text = content.replaceAll('\n', (former && lineBreakOf(former.text)) ?? usual);
  const unicode = unicodeFor(path);
  try {
    return encodeText({ text, encoding: former ? encodingFor(path, former, text) : unicode });
  } catch {
    return encodeText({ text, encoding: unicode });
  }
}
