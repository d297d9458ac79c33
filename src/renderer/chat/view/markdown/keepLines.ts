import type { Nodes, Parents, Root, Text } from 'mdast';

/**
 * Keeps the line breaks within paragraphs. Markdown joins these lines, but language models often write one
 * value on each, as in an address.
 */
export function keepLines() {
  return (tree: Root): void => keepLinesIn(tree);
}

function keepLinesIn(parent: Parents): void {
  for (const child of parent.children) if ('children' in child) keepLinesIn(child);
  // Parents of texts may also contain line breaks.
  (parent as { children: Nodes[] }).children = parent.children.flatMap((child) =>
    child.type === 'text' ? linesOf(child) : child,
  );
}

function linesOf({ value }: Text): readonly Nodes[] {
  return value
    .split('\n')
    .flatMap((line, at) => [...(at > 0 ? [{ type: 'break' } as const] : []), { type: 'text', value: line }]);
}
