import type { Parents, Root } from 'mdast';

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;
/** Invisible character that makes the browser show a text from right to left. */
const MARK = '\u200F';

/**
 * Shows texts from right to left if at least half of their words are. The browser goes by the first letter, which
 * often belongs to a code such as "D-01".
 */
export function markDirection() {
  return (tree: Root, file: { readonly value: unknown }): void => {
    const source = String(file.value);
    if (RIGHT_TO_LEFT.test(source)) markTexts(tree, source);
  };
}

function markTexts(parent: Parents, source: string): void {
  if (parent.type === 'paragraph' || parent.type === 'heading' || parent.type === 'tableCell') {
    const words = source
      .slice(parent.position?.start.offset, parent.position?.end.offset)
      .split(/\s+/)
      .filter((word) => /\p{L}/u.test(word));
    const [first, ...rest] = words.map((word) => RIGHT_TO_LEFT.test(word));
    const isMarked = first === false && rest.filter(Boolean).length >= words.length / 2;
    if (isMarked) parent.children.unshift({ type: 'text', value: MARK });
    return;
  }
  for (const child of parent.children) if ('children' in child) markTexts(child, source);
}
