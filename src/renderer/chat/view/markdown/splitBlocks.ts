/**
 * Definitions and HTML may reach beyond their own block, so a text with any of them stays in one piece.
 * Footnotes are definitions, too.
 */
const REACHES_FURTHER = /^ {0,3}(?:\[[^\]]+\]:|<)/m;
const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** A line that can't go on with a list or its item. */
const STARTS_ANEW = /^(?![-+*](?:\s|$)|\d+[.)])\S/;

/**
 * Cuts Markdown where it can be drawn piece by piece with the same result. While a text streams in, only its
 * last piece changes, and only that is parsed again.
 */
export function splitBlocks(text: string): readonly string[] {
  if (REACHES_FURTHER.test(text)) return [text];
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
