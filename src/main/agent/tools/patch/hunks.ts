import { withoutLookAlikes } from '../../../../shared/lookAlikes';
import { PatchFailure } from './envelope';

const END_OF_FILE = '*** End of File';
const HUNK_END = '***';

/** Lines that are deleted and added at one position. */
export interface Chunk {
  /** Index of the first deleted line, or of the line before which lines are inserted. */
  readonly position: number;
  deleted: number;
  readonly added: string[];
}

interface Hunk {
  /** Lines of the file before the change: context and deleted lines. */
  readonly old: readonly string[];
  /** Changes of the hunk. Their positions are relative to the first line of `old`. */
  readonly chunks: readonly Chunk[];
  readonly atEndOfFile: boolean;
  /** Index of the next line in the diff. */
  readonly next: number;
}

/** Finds the position of each hunk in the file. The hunks of a diff have the same order as in the file. */
export function locateHunks(lines: readonly string[], body: readonly string[], where: string): Chunk[] {
  const located: Chunk[] = [];
  let cursor = 0;
  let count = 0;
  let at = 0;
  while (at < body.length) {
    if (body[at] === '' || body[at] === HUNK_END) {
      at += 1;
      continue;
    }
    count += 1;
    let missing = '';
    for (; body[at]?.startsWith('@@'); at += 1) {
      const anchor = (body[at] ?? '').slice(2).replace(/^ /, '');
      const found = seekAnchor(lines, anchor, cursor);
      missing = found === null ? anchor : '';
      cursor = found ?? cursor;
    }
    if (at === body.length) break;
    const hunk = parseHunk(body, at, ` (hunk ${count}${where})`);
    // An anchor that isn't found is ignored if other lines tell the position.
    if (missing !== '' && hunk.old.length === 0 && !hunk.atEndOfFile) {
      throw new PatchFailure(`Failed to find anchor for hunk ${count}${where}: ${JSON.stringify(missing)}`);
    }
    const found = findHunkContext(lines, hunk.old, cursor, hunk.atEndOfFile);
    if (found === -1) {
      const context = hunk.atEndOfFile ? 'end-of-file context' : 'context';
      throw new PatchFailure(`Failed to find ${context} for hunk ${count}${where}: ${previewOf(hunk.old)}`);
    }
    located.push(...hunk.chunks.map((chunk) => ({ ...chunk, position: found + chunk.position })));
    cursor = found + hunk.old.length;
    at = hunk.next;
  }
  return located;
}

function parseHunk(body: readonly string[], start: number, where: string): Hunk {
  const old: string[] = [];
  const chunks: Chunk[] = [];
  let open: Chunk | null = null;
  let next = start;
  for (; next < body.length; next += 1) {
    const line = body[next] ?? '';
    if (line.startsWith('@@') || line === HUNK_END || line.startsWith(END_OF_FILE)) break;
    if (line.startsWith(HUNK_END)) throw new PatchFailure(`Invalid patch line: ${line}${where}`);
    const isAdded = line.startsWith('+');
    if (!isAdded && !line.startsWith('-')) {
      open = null;
      // Agents sometimes omit the space before a context line.
      old.push(line.replace(/^ /, ''));
      continue;
    }
    if (!open) {
      open = { position: old.length, deleted: 0, added: [] };
      chunks.push(open);
    }
    if (isAdded) {
      open.added.push(line.slice(1));
    } else {
      open.deleted += 1;
      old.push(line.slice(1));
    }
  }
  if (next === start) throw new PatchFailure(`Empty hunk${where}`);
  const atEndOfFile = body[next]?.startsWith(END_OF_FILE) ?? false;
  return { old, chunks, atEndOfFile, next: atEndOfFile ? next + 1 : next };
}

/**
 * Ways to compare lines, strictest first. An exact match anywhere is better than a loose match further up.
 */
const READINGS: readonly ((line: string) => string)[] = [
  (line) => line,
  (line) => line.trimEnd(),
  (line) => line.trim(),
  (line) => withoutLookAlikes(line).trim(),
];

/** Returns the position of the old lines at or after the cursor, or -1 if they aren't found. */
function findHunkContext(
  lines: readonly string[],
  old: readonly string[],
  cursor: number,
  atEndOfFile: boolean,
): number {
  const last = lines.length - old.length;
  if (old.length === 0) return atEndOfFile ? last : cursor;
  const find = (from: number) => {
    for (const read of READINGS) {
      const wanted = old.map(read);
      for (let position = from; position <= last; position += 1) {
        if (wanted.every((line, index) => line === read(lines[position + index] ?? ''))) return position;
      }
    }
    return -1;
  };
  const atEnd = atEndOfFile && last >= 0 ? find(last) : -1;
  return atEnd === -1 ? find(cursor) : atEnd;
}

/** Returns the index after the anchor line, or null if there is no such line after the cursor. */
function seekAnchor(lines: readonly string[], anchor: string, cursor: number): number | null {
  if (anchor.trim() === '') return cursor;
  const exact = lines.indexOf(anchor, cursor);
  if (exact !== -1) return exact + 1;
  const loose = lines.findIndex((line, index) => index >= cursor && line.trim() === anchor.trim());
  return loose === -1 ? null : loose + 1;
}

function previewOf(old: readonly string[]): string {
  const first = old.slice(0, 3).map((line) => JSON.stringify(line));
  return `${first.join(' ')}${old.length > 3 ? ` … (${old.length} lines)` : ''}`;
}
