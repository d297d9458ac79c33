/** Matches definitions, footnotes, comments and preformatted text, which may affect other blocks. */
const AFFECTS_OTHER_BLOCKS = /^ {0,3}(?:\[[^\]]+\]:|<!--|<pre)/im;
/** Maximum length of a text that is kept in one piece for them. Longer ones would take too long to render at once. */
const WHOLE_CHARS = 50_000;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** Number of characters after which a list continues in the next block. */
const LONG_CHARS = 25_000;
/**
 * Matches a line that begins an item. Numbered lists are only split at items with a number of their own, because
 * all items may be written as "1.".
 */
const BEGINS_ITEM = /^(?:[-+*]\s|(?!0*1[.)])\d{1,9}[.)]\s)/;
/** Matches a line that can't continue a list or one of its items. */
const ENDS_LIST = /^(?![-+*](?:\s|$)|\d+[.)])\S/;

/**
 * Splits Markdown into blocks that can be rendered separately with the same result. While a text is streamed,
 * only its last block changes and is parsed again.
 */
export function splitBlocks(text: string): readonly string[] {
  if (text.length <= WHOLE_CHARS && AFFECTS_OTHER_BLOCKS.test(text)) return [text];
  const blocks: string[][] = [[]];
  let fence: string | null = null;
  let afterBlank = false;
  let length = 0;
  for (const line of text.split('\n')) {
    const begins = (afterBlank && ENDS_LIST.test(line)) || (length > LONG_CHARS && BEGINS_ITEM.test(line));
    if (fence === null && begins) {
      blocks.push([]);
      length = 0;
    }
    blocks.at(-1)?.push(line);
    length += line.length;
    afterBlank = line.trim() === '';
    const [, mark = '', rest = ''] = FENCE.exec(line) ?? [];
    if (fence === null) fence = mark || null;
    else if (mark.startsWith(fence) && rest.trim() === '') fence = null;
  }
  return blocks.map((lines) => lines.join('\n'));
}
