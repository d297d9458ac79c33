import type { TextPlace } from '../composer/ComposerRegion';

/** The slash command that the user is typing, from its slash to the caret. */
export interface SlashQuery extends TextPlace {
  readonly query: string;
}

const MAX_QUERY_LENGTH = 40;

export function findSlashQuery(region: HTMLElement): SlashQuery | null {
  const selection = document.getSelection();
  const node = selection?.anchorNode;
  if (!selection?.isCollapsed || !(node instanceof Text) || !region.contains(node)) return null;
  const end = selection.anchorOffset;
  const before = node.data.slice(0, end);
  const start = before.lastIndexOf('/');
  const query = before.slice(start + 1).replaceAll('\u00a0', ' ');
  return start >= 0 && isSlashQuery(query) && isSlashAtWordStart(node, start)
    ? { node, start, end, query }
    : null;
}

export function isSlashQuery(text: string): boolean {
  return text.length <= MAX_QUERY_LENGTH && !/\n|^\s| {2}/.test(text);
}

/** The properties of a DOM node that show what precedes a slash. */
export interface NodeBefore {
  readonly nodeName: string;
  readonly nodeValue: string | null;
  readonly previousSibling: NodeBefore | null;
  readonly contentEditable?: string;
}

export function isSlashAtWordStart(node: NodeBefore, at: number): boolean {
  if (at > 0) return /\s/.test(node.nodeValue?.charAt(at - 1) ?? '');
  let before = node.previousSibling;
  while (before?.nodeValue === '') before = before.previousSibling;
  if (before === null) return true;
  if (before.nodeValue !== null) return /\s$/.test(before.nodeValue);
  return ['BR', 'DIV'].includes(before.nodeName) || before.contentEditable === 'false';
}
