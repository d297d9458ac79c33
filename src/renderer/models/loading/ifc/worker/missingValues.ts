const codeOf = (character: string) => character.charCodeAt(0);

const STAR = codeOf('*');
const DOLLAR = codeOf('$');
const SEMICOLON = codeOf(';');
const QUOTE = codeOf("'");
const SEPARATORS = new Set([...'(), '].map(codeOf));

/** Types with attributes that are derived from others, for which the format prescribes `*`. */
const WITH_DERIVED = /=\s*IFC(?:SIUNIT|ORIENTEDEDGE|GEOMETRICREPRESENTATIONSUBCONTEXT)\s*\(/i;
/** Maximum length in bytes of the id and type at the beginning of a line. */
const HEAD_LENGTH = 80;
/** Matches what follows the semicolon at the end of a line. A semicolon in a text is followed by other characters. */
const NEXT_LINE = /^[ \t]*(?:[\r\n]|#\d+\s*=|\/\*)/;

const latin1 = new TextDecoder('latin1');
const headAt = (bytes: Uint8Array, start: number) =>
  latin1.decode(bytes.subarray(start, start + HEAD_LENGTH));

/**
 * Replaces each `*` by `$` in an IFC file where a program wrote it for a missing value. The reader skips `*`, so
 * all later values of the line would count as those of other attributes. Changes `bytes` itself.
 */
export function correctMissingValues(bytes: Uint8Array): Uint8Array {
  for (let at = bytes.indexOf(STAR); at >= 0; at = bytes.indexOf(STAR, at + 1)) {
    const isValue = SEPARATORS.has(bytes[at - 1] ?? 0) && SEPARATORS.has(bytes[at + 1] ?? 0);
    if (!isValue) continue;
    const start = lineStart(bytes, at);
    if (WITH_DERIVED.test(headAt(bytes, start))) {
      // Large files have millions of edges, so the rest of such a line is skipped.
      at = bytes.indexOf(SEMICOLON, at);
      if (at < 0) break;
    } else if (!isInText(bytes.subarray(start, at))) {
      bytes[at] = DOLLAR;
    }
  }
  return bytes;
}

/** Returns where the line begins that contains a position. */
function lineStart(bytes: Uint8Array, at: number): number {
  let end = bytes.lastIndexOf(SEMICOLON, at);
  while (end > 0 && !NEXT_LINE.test(headAt(bytes, end + 1))) end = bytes.lastIndexOf(SEMICOLON, end - 1);
  return end + 1;
}

/** Whether a text is still open at the end of the given part of a line. */
const isInText = (part: Uint8Array): boolean => part.filter((byte) => byte === QUOTE).length % 2 === 1;
