import { PatchFailure, splitPatchEnvelope } from './envelope';
import { type Chunk, locateHunks } from './hunks';

export interface PatchedText {
  readonly content: string;
  readonly added: number;
  readonly removed: number;
}

/** Applies a diff to the text of a file. Unchanged lines keep their line breaks. */
export function patchFileText(text: string, diff: string, where = ''): PatchedText {
  const { body } = splitPatchEnvelope(diff);
  if (body.trim() === '') throw new PatchFailure(`Empty diff${where}`);
  const isEnded = text.endsWith('\n');
  // With CRLF line breaks, each line keeps its carriage return. The last line gets one temporarily if it has
  // no line break.
  const lineReturn = text.includes('\r\n') ? '\r' : '';
  const lines = text === '' ? [] : (isEnded ? text.slice(0, -1) : text + lineReturn).split('\n');
  const chunks = locateHunks(lines.map(withoutReturn), body.split('\n'), where);

  const changed = applyHunks(lines, chunks, lineReturn, where);
  const joined = changed.join('\n');
  const unended = lineReturn === '' ? joined : withoutReturn(joined);
  return {
    content: isEnded && changed.length > 0 ? `${joined}\n` : unended,
    added: chunks.reduce((sum, chunk) => sum + chunk.added.length, 0),
    removed: chunks.reduce((sum, { deleted }) => sum + deleted, 0),
  };
}

function applyHunks(
  lines: readonly string[],
  chunks: readonly Chunk[],
  lineReturn: string,
  where: string,
): readonly string[] {
  const result: string[][] = [];
  let read = 0;
  for (const { position, deleted, added } of chunks) {
    if (position < read) throw new PatchFailure(`Overlapping hunks at line ${position + 1}${where}`);
    result.push(
      lines.slice(read, position),
      added.map((line) => line + lineReturn),
    );
    read = position + deleted;
  }
  return [...result, lines.slice(read)].flat();
}

function withoutReturn(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line;
}
