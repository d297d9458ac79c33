import { weighBlock } from './weighBlock';

/** Matches definitions, including footnotes, and HTML, which may affect other blocks. */
const AFFECTS_OTHER_BLOCKS = /^ {0,3}(?:\[[^\]]+\]:|<)/m;
/**
 * Maximum length of a text with definitions or HTML that is kept in one piece. Longer ones would take too
 * long to render at once.
 */
const WHOLE_CHARS = 4000;
/** The same for a text with footnotes, which are numbered separately in each piece. */
const WHOLE_CHARS_WITH_FOOTNOTES = 50_000;
const FOOTNOTE = /^ {0,3}\[\^[^\]]+\]:/m;
const DEFINITION = /^ {0,3}\[([^\]]+)\]:/;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** Number of characters after which a list or a series of definitions continues in the next block. */
const LONG_CHARS = 25_000;
/**
 * Matches a line that begins an item or a definition. Numbered lists are only split at items with a number of
 * their own, because all items may be written as "1.".
 */
const BEGINS_PART = /^(?:[-+*]\s|(?!0*1[.)])\d{1,9}[.)]\s| {0,3}\[[^\]]+\]:)/;
/**
 * Maximum number of characters of definitions that are copied into other blocks. A small file can refer to a
 * long one thousands of times.
 */
const MAX_COPIED_CHARS = 1_000_000;
/** Matches a line that can't continue a list or one of its items. */
const ENDS_LIST = /^(?![-+*](?:\s|$)|\d+[.)])\S/;

/**
 * Splits Markdown into blocks that can be rendered separately with the same result. While a text is streamed,
 * only its last block changes and is parsed again.
 */
export function splitBlocks(text: string): readonly string[] {
  if (!AFFECTS_OTHER_BLOCKS.test(text)) return cutBlocks(text);
  const canBeWhole =
    text.length <= WHOLE_CHARS ||
    (text.length <= WHOLE_CHARS_WITH_FOOTNOTES && FOOTNOTE.test(text) && weighBlock(text) <= 1);
  return canBeWhole ? [text] : withDefinitions(cutBlocks(text));
}

function cutBlocks(text: string): readonly string[] {
  const blocks: string[][] = [[]];
  let fence: string | null = null;
  let afterBlank = false;
  let length = 0;
  for (const line of text.split('\n')) {
    const begins = (afterBlank && ENDS_LIST.test(line)) || (length > LONG_CHARS && BEGINS_PART.test(line));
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

/**
 * Adds to each block the definitions that it uses. They come first, because a block of code at the end may
 * still be open.
 */
function withDefinitions(blocks: readonly string[]): readonly string[] {
  const definitions = new Map<string, string>();
  for (const block of blocks.filter((found) => DEFINITION.test(found))) {
    for (const definition of block.split(/\n(?= {0,3}\[[^\]]+\]:)/)) {
      definitions.set(DEFINITION.exec(definition)?.[1]?.toLowerCase() ?? '', definition);
    }
  }
  let copied = 0;
  return blocks.map((block) => {
    if (DEFINITION.test(block)) return block;
    const labels = new Set(
      Array.from(block.matchAll(/\[([^[\]]+)\]/g), ([, label = '']) => label.toLowerCase()),
    );
    const used = [...labels].flatMap((label) => definitions.get(label) ?? []);
    copied += used.reduce((sum, { length }) => sum + length, 0);
    return used.length > 0 && copied < MAX_COPIED_CHARS ? `${used.join('\n')}\n\n${block}` : block;
  });
}
