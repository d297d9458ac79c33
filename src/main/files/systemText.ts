import { decodeText, type FileText } from '../../shared/fileText';

/** Language of the system, which tells how other programs write texts without Unicode. */
export const systemLanguage = new Intl.DateTimeFormat().resolvedOptions().locale;

/** Decodes a text file of the user. If `isPart`, the bytes are only its beginning. */
export function decodeUserText(bytes: Uint8Array, isPart = false): FileText {
  return decodeText(bytes, { isPart, language: systemLanguage });
}
