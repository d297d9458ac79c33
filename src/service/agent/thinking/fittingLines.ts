import type { TextWindow } from '../../../shared/records/fileTools';

/** Length of the note on a line that is too long. */
const NOTE_LENGTH = 200;

interface FittingLines {
  readonly output: Omit<TextWindow, 'version'> & { readonly next_offset?: number };
  /** Number of lines that are shown from beginning to end. */
  readonly count: number;
}

/**
 * Shortens lines of a file, of which `offset` were skipped, so that the model's result has at most `room`
 * characters. Ends after a whole line, and says where to continue.
 */
export function fittingLines(
  { version: _, content, ...rest }: TextWindow,
  offset: number,
  room: number,
): FittingLines {
  const total = rest.total_lines;
  const lines = offset < total ? content.split('\n') : [];
  const head = JSON.stringify({ ...rest, next_offset: total }).length + '\n'.length;
  let length = head;
  const fitting = lines.findIndex((line) => {
    length += line.length + 1;
    return length > room + 1;
  });
  const count = fitting < 0 ? lines.length : fitting;
  const isCut = count < lines.length;
  const [first = ''] = lines;
  if (!isCut || count > 0) {
    const next = offset + count;
    const output = { ...rest, ...(isCut && { truncated: true }), ...(next < total && { next_offset: next }) };
    return { output: { ...output, content: lines.slice(0, count).join('\n') }, count };
  }
  const shown = Math.max(0, room - head - NOTE_LENGTH);
  const long = `Line ${offset + 1} has ${first.length} characters, of which you see the first ${shown}. A command can print the others.`;
  const output = {
    ...rest,
    truncated: true,
    note: rest.note ? `${rest.note}. ${long}` : long,
    ...(offset + 1 < total && { next_offset: offset + 1 }),
  };
  return { output: { ...output, content: first.slice(0, shown) }, count };
}
