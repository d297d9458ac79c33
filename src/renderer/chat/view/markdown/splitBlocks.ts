/** Definitions and HTML may reach beyond their own block. Footnotes are definitions, too. */
const REACHES_FURTHER = /^ {0,3}(?:\[[^\]]+\]:|<)/m;
/** A text with any of them stays in one piece, unless that would take too long to draw. */
const WHOLE_CHARS = 4000;
const DEFINITION = /^ {0,3}\[([^\]]+)\]:/;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** A line that can't go on with a list or its item. */
const STARTS_ANEW = /^(?![-+*](?:\s|$)|\d+[.)])\S/;

/**
 * Cuts Markdown where it can be drawn piece by piece with the same result. While a text streams in, only its
 * last piece changes, and only that is parsed again.
 */
export function splitBlocks(text: string): readonly string[] {
  if (!REACHES_FURTHER.test(text)) return cutBlocks(text);
  return text.length > WHOLE_CHARS ? withDefinitions(cutBlocks(text)) : [text];
}

function cutBlocks(text: string): readonly string[] {
  const blocks: string[][] = [[]];
  let fence: string | null = null;
  let afterBlank = false;
  for (const line of text.split('\n')) {
    if (fence === null && afterBlank && STARTS_ANEW.test(line)) blocks.push([]);
    blocks.at(-1)?.push(line);
    afterBlank = line.trim() === '';
    const [, mark = '', rest = ''] = FENCE.exec(line) ?? [];
    if (fence === null) fence = mark || null;
    else if (mark.startsWith(fence) && rest.trim() === '') fence = null;
  }
  return blocks.map((lines) => lines.join('\n'));
}

/** Gives every block the definitions that it refers to. They come first: code at the end may still be open. */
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
