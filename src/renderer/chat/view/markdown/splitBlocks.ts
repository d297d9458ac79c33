/** Matches definitions, including footnotes, and HTML, which may affect other blocks. */
const AFFECTS_OTHER_BLOCKS = /^ {0,3}(?:\[[^\]]+\]:|<)/m;
/**
 * Maximum length of a text with definitions or HTML that is kept in one piece. Longer ones would take too
 * long to render at once.
 */
const WHOLE_CHARS = 4000;
const DEFINITION = /^ {0,3}\[([^\]]+)\]:/;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** Matches a line that can't continue a list or one of its items. */
const ENDS_LIST = /^(?![-+*](?:\s|$)|\d+[.)])\S/;

/**
 * Splits Markdown into blocks that can be rendered separately with the same result. While a text is streamed,
 * only its last block changes and is parsed again.
 */
export function splitBlocks(text: string): readonly string[] {
  if (!AFFECTS_OTHER_BLOCKS.test(text)) return cutBlocks(text);
  return text.length > WHOLE_CHARS ? withDefinitions(cutBlocks(text)) : [text];
}

function cutBlocks(text: string): readonly string[] {
  const blocks: string[][] = [[]];
  let fence: string | null = null;
  let afterBlank = false;
  for (const line of text.split('\n')) {
    if (fence === null && afterBlank && ENDS_LIST.test(line)) blocks.push([]);
    blocks.at(-1)?.push(line);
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
  return blocks.map((block) => {
    if (DEFINITION.test(block)) return block;
    const labels = new Set(
      Array.from(block.matchAll(/\[([^[\]]+)\]/g), ([, label = '']) => label.toLowerCase()),
    );
    const used = [...labels].flatMap((label) => definitions.get(label) ?? []);
    return used.length > 0 ? `${used.join('\n')}\n\n${block}` : block;
  });
}
