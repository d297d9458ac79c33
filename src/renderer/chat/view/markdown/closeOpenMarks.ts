/** Matches an opening or closing fence of a code block. */
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** Matches the beginning of a line that doesn't continue the paragraph above. */
const BEGINS_BLOCK = /^\s*(?:$|[-+*]\s|\d{1,9}[.)]\s|#{1,6}\s|>|\|)/;
/** Matches a line below the header of a table, even if its end is missing. */
const TABLE_RULE = /^\s*\|[\s:|-]*$/;
/** Matches the rest of a link, from its text to the end of everything written so far. */
const OPEN_LINK = /^([^[\]]*)(?:\](?:\([^()\s]*)?)?$/;
const WORD = /[\p{L}\p{N}]/u;

/**
 * Returns Markdown that is still being written so that it looks as it will when the missing marks arrive.
 * Closes emphasis and code, shows a link as its text, and leaves out an image and the first lines of a table.
 * Code blocks stay unchanged.
 */
export function closeOpenMarks(text: string): string {
  const lines = text.split('\n');
  let fence: string | null = null;
  let start = 0;
  for (const [index, line] of lines.entries()) {
    const [, mark = '', rest = ''] = FENCE.exec(line) ?? [];
    if (fence === null) fence = mark || null;
    else if (mark.startsWith(fence) && rest.trim() === '') {
      fence = null;
      start = index + 1;
    }
    if (fence === null && BEGINS_BLOCK.test(line)) start = index;
  }
  if (fence !== null) return text;
  const table = openTableStart(lines);
  if (table !== null) return lines.slice(0, table).join('\n');
  const done = lines.slice(0, start).join('\n');
  return (start > 0 ? `${done}\n` : '') + closeInline(lines.slice(start).join('\n'));
}

/** Returns the index of the header of a table whose second line is still incomplete, or null. */
function openTableStart(lines: readonly string[]): number | null {
  const isRow = (index: number) => /^\s*\|/.test(lines[index] ?? '');
  let end = lines.length - 1;
  if (lines[end] === '') end -= 1;
  if (!isRow(end)) return null;
  if (!isRow(end - 1)) return end;
  const [header = '', rule = ''] = lines.slice(end - 1);
  const isOpen = end === lines.length - 1 && !isRow(end - 2) && TABLE_RULE.test(rule);
  return isOpen && cellCount(rule) < cellCount(header) ? end - 1 : null;
}

const cellCount = (row: string): number => row.split('|').filter((cell) => cell.trim() !== '').length;

/** Closes what is open at the end of a paragraph. */
function closeInline(text: string): string {
  const marks = /\\[^\n]?|`+|!?\[|\*+|_+|~~/g;
  const open: string[] = [];
  for (let found = marks.exec(text); found !== null; found = marks.exec(text)) {
    const [mark] = found;
    const before = text.slice(0, found.index);
    const rest = text.slice(marks.lastIndex);
    if (mark.startsWith('`')) {
      const end = new RegExp(`(?<!\`)${mark}(?!\`)`).exec(rest);
      if (end === null) return rest.trim() === '' ? closeAll(before, open) : closeAll(text, [...open, mark]);
      marks.lastIndex += end.index + mark.length;
    } else if (mark.endsWith('[')) {
      const [label] = OPEN_LINK.exec(rest)?.slice(1) ?? [];
      if (label !== undefined) return closeAll(mark === '[' ? before + closeInline(label) : before, open);
    } else if (!mark.startsWith('\\')) {
      const last = open.at(-1);
      const follows = /\S$/.test(before);
      // A mark at the end is incomplete, unless it closes what is open.
      if (rest === '' && !(follows && mark === last)) return closeAll(before, open);
      // Underscores within words are no marks.
      const isInWord = WORD.test(before.slice(-1)) && (mark.startsWith('*') || WORD.test(rest.charAt(0)));
      if (follows && mark === last && !(isInWord && mark.startsWith('_'))) open.pop();
      else if (/^\S/.test(rest) && !isInWord) open.push(mark);
    }
  }
  return closeAll(text, open);
}

/** Adds the closing marks, before the blanks at the end because a mark after a blank closes nothing. */
function closeAll(text: string, open: readonly string[]): string {
  const end = text.trimEnd();
  return end + [...open].reverse().join('') + text.slice(end.length);
}
