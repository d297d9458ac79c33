const BLOCK_CHARS = 8000;

/**
 * Splits a text after line breaks into blocks that the browser can lay out separately. A line is only split
 * if it is longer than a block.
 */
export function textBlocks(text: string): readonly string[] {
  const blocks: string[] = [];
  for (let start = 0; start < text.length; ) {
    let end = start + BLOCK_CHARS;
    if (end < text.length) {
      const lineEnd = text.lastIndexOf('\n', end - 1) + 1;
      if (lineEnd > start) end = lineEnd;
      // Half of a surrogate pair would be drawn as a box.
      else if (/[\ud800-\udbff]/.test(text.charAt(end - 1))) end--;
    }
    blocks.push(text.slice(start, end));
    start = end;
  }
  return blocks;
}
