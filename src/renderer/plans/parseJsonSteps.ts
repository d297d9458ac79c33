/** Number of bytes parsed per step. */
const STEP = 200_000;

const codeOf = (letter: string): number => letter.charCodeAt(0);
const QUOTE = codeOf('"');
const BACKSLASH = codeOf('\\');
const COMMA = codeOf(',');
const LIST = codeOf('[');
const LIST_END = codeOf(']');
const RECORD = codeOf('{');
const RECORD_END = codeOf('}');

/**
 * Works like `JSON.parse`, but parses the long list stored under `name` in steps. The file is never decoded
 * into a single string, which would take as long as the rest. `revise` can change each piece before it is
 * parsed.
 */
export function* parseJsonSteps(
  file: Uint8Array,
  name: string,
  revise = (text: string): string => text,
): Generator<void, unknown> {
  const decoder = new TextDecoder();
  const textOf = (from: number, to: number) => decoder.decode(file.subarray(from, to));
  const parse = (text: string) => JSON.parse(revise(text));
  const head = new TextEncoder().encode(`"${name}":[`);
  const start = indexIn(file, head, 0) + head.length;
  if (start < head.length) return parse(textOf(0, file.length));
  const items: unknown[] = [];
  const addItems = (from: number, to: number) => {
    for (const item of parse(`[${textOf(from, to)}]`)) items.push(item);
  };
  let from = start;
  let at = start;
  let depth = 0;
  for (; at < file.length && depth >= 0; at += 1) {
    const byte = file[at];
    if (byte === QUOTE) at = endOfText(file, at);
    else if (byte === RECORD || byte === LIST) depth += 1;
    else if (byte === RECORD_END || byte === LIST_END) depth -= 1;
    else if (byte === COMMA && depth === 0 && at - from > STEP) {
      addItems(from, at);
      from = at + 1;
      yield;
    }
  }
  const end = at - 1;
  addItems(from, end);
  yield;
  const rest = parse(textOf(0, start) + textOf(end, file.length));
  // Another object in the file may have a list of the same name. The file is then parsed in one piece.
  const isOnly = indexIn(file, head, end) < 0 && Array.isArray(rest[name]) && rest[name].length === 0;
  return isOnly ? { ...rest, [name]: items } : parse(textOf(0, file.length));
}

/** Returns the index of the quote that ends a string. */
function endOfText(file: Uint8Array, start: number): number {
  let at = start + 1;
  while (at < file.length && file[at] !== QUOTE) at += file[at] === BACKSLASH ? 2 : 1;
  return at;
}

/** Returns the index of a byte sequence, or -1. */
function indexIn(file: Uint8Array, wanted: Uint8Array, start: number): number {
  const [first = 0] = wanted;
  for (let at = file.indexOf(first, start); at >= 0; at = file.indexOf(first, at + 1)) {
    if (wanted.every((byte, index) => file[at + index] === byte)) return at;
  }
  return -1;
}
