import { PatchFailure, splitPatchEnvelope } from './envelope';
import { type Chunk, locateHunks } from './hunks';
import { type FileLine, fileLines, lineBreakOf } from './lineBreaks';

export interface PatchedText {
  readonly content: string;
  readonly added: number;
  readonly removed: number;
}

/** Applies a diff to the text of a file. Unchanged and replaced lines keep their line breaks. */
export function patchFileText(text: string, diff: string, where = ''): PatchedText {
  const { body } = splitPatchEnvelope(diff);
  if (body.trim() === '') throw new PatchFailure(`Empty diff${where}`);
  const lines = fileLines(text);
  const chunks = locateHunks(
    lines.map((line) => line.text),
    body.split('\n'),
    where,
  );
  const changed = applyHunks(lines, chunks, where);
  const lineBreak = lineBreakOf(text) ?? '\n';
  const isEnded = lines.at(-1)?.end !== '';
  return {
    content: changed
      .map((line, index) => {
        const needsEnd = isEnded || index < changed.length - 1;
        return line.text + (needsEnd ? line.end || lineBreak : '');
      })
      .join(''),
    added: chunks.reduce((sum, chunk) => sum + chunk.added.length, 0),
    removed: chunks.reduce((sum, { deleted }) => sum + deleted, 0),
  };
}

function applyHunks(
  lines: readonly FileLine[],
  chunks: readonly Chunk[],
  where: string,
): readonly FileLine[] {
  const result: (readonly FileLine[])[] = [];
  let read = 0;
  for (const { position, deleted, added } of chunks) {
    if (position < read) throw new PatchFailure(`Overlapping hunks at line ${position + 1}${where}`);
    const replaced = lines.slice(position, position + deleted);
    result.push(
      lines.slice(read, position),
      added.map((text, index) => ({ text, end: replaced[index]?.end ?? '' })),
    );
    read = position + deleted;
  }
  return [...result, lines.slice(read)].flat();
}
