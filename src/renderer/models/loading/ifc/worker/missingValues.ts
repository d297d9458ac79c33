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

/**
 * Replaces each `*` by `$` in an IFC file where a program wrote it for a missing value. The reader skips `*`, so
 * all later values of the line would count as those of other attributes. Changes `bytes` itself.
 */
export function correctMissingValues(bytes: Uint8Array): Uint8Array {
  const latin1 = new TextDecoder('latin1');
  for (let at = bytes.indexOf(STAR); at >= 0; at = bytes.indexOf(STAR, at + 1)) {
    const isValue = SEPARATORS.has(bytes[at - 1] ?? 0) && SEPARATORS.has(bytes[at + 1] ?? 0);
    if (!isValue) continue;
    const start = bytes.lastIndexOf(SEMICOLON, at) + 1;
    if (WITH_DERIVED.test(latin1.decode(bytes.subarray(start, start + HEAD_LENGTH)))) {
      // Large files have millions of edges, so the rest of such a line is skipped.
      at = bytes.indexOf(SEMICOLON, at);
      if (at < 0) break;
    } else if (!isInText(bytes.subarray(start, at))) {
      bytes[at] = DOLLAR;
    }
  }
  return bytes;
}

/** Whether a text is still open at the end of the given part of a line. */
const isInText = (part: Uint8Array): boolean => part.filter((byte) => byte === QUOTE).length % 2 === 1;
