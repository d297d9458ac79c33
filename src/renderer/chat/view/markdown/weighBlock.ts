/** Maximum number of characters in a block. The parser needs up to a second for them. */
const MAX_CHARS = 30_000;
/** Maximum number of characters in a table, whose cells are parsed separately. */
const MAX_TABLE_CHARS = 200_000;
const MAX_ROW_CHARS = 10_000;
/** Maximum number of cells in a table. Markdown fills up short rows, so a small file can have millions. */
const MAX_CELLS = 50_000;
/** Number of characters of code that take as long as one character of other text. */
const CODE_CHARS = 50;
/** Blocks of this length can be neither wide nor deep enough to matter. */
const SHORT = 4000;

/** Matches an item of a list that is indented by 100 or more blanks. */
const DEEP_ITEM = /^(?: {4}|\t){25,} *(?:[-+*]|\d{1,9}[.)])/m;
/** Matches the line below the header of a table. */
const TABLE_RULE = /^[\s>+*.\d:|-]*-[\s:|-]*$/;
const OPENING_FENCE = /^ {0,3}(`{3,}|~{3,})[^`\n]*\n/;

/**
 * Estimates how long the page is blocked while it renders a block of Markdown. Blocks above 1 would block it
 * for seconds, so they must be shown as they were written.
 */
export function weighBlock(text: string): number {
  if (text.length < SHORT) return text.length / MAX_CHARS;
  if (isOnlyCode(text)) return text.length / CODE_CHARS / MAX_CHARS;
  if (DEEP_ITEM.test(text)) return Number.POSITIVE_INFINITY;
  const lines = text.split('\n');
  let columns = 0;
  let longestRow = 0;
  for (const line of lines) {
    longestRow = Math.max(longestRow, line.length);
    if (line.includes('|') && TABLE_RULE.test(line)) columns = Math.max(columns, line.split('|').length);
  }
  if (columns === 0) return text.length / MAX_CHARS;
  return Math.max(
    (columns * lines.length) / MAX_CELLS,
    text.length / MAX_TABLE_CHARS,
    longestRow / MAX_ROW_CHARS,
  );
}

/** Whether a block consists of code between two fences. The end may still be missing while it is streamed. */
function isOnlyCode(text: string): boolean {
  const [opening = '', fence = ''] = OPENING_FENCE.exec(text) ?? [];
  if (fence === '') return false;
  const code = text.slice(opening.length);
  const end = new RegExp(`^ {0,3}${fence}${fence.charAt(0)}*[ \\t]*$`, 'm').exec(code);
  return end === null || code.slice(end.index + end[0].length).trim() === '';
}
