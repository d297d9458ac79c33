import type { Html, Nodes, Parents, Root } from 'mdast';

const LINE_BREAK = /^<br\s*\/?>$/i;
const COMMENT = /^<!--(?:(?!-->).)*-->$/s;
const RAISED_END = /^<\/(sub|sup)>$/i;

/** Nodes that contain paragraphs. */
const BLOCKS: ReadonlySet<Nodes['type']> = new Set(['root', 'blockquote', 'listItem']);

/**
 * Reads the HTML tags that Markdown has no characters for: line breaks, as in the cells of tables, and raised
 * or lowered text, as in m<sup>2</sup>. Comments are left out, and all other HTML is shown as text.
 */
export function readTags() {
  return (tree: Root): void => readTagsIn(tree);
}

function readTagsIn(parent: Parents): void {
  const read: Nodes[] = [];
  for (const child of parent.children) {
    if ('children' in child) readTagsIn(child);
    if (child.type === 'html' && COMMENT.test(child.value)) continue;
    if (child.type === 'html') readTag(child, read);
    else if (child.type === 'text' && read.at(-1)?.type === 'break') {
      read.push({ ...child, value: child.value.replace(/^\n/, '') });
    } else read.push(child);
  }
  // Parents of HTML may also contain these nodes.
  (parent as { children: Nodes[] }).children = BLOCKS.has(parent.type) ? read.map(inParagraph) : read;
}

/** Encloses HTML that is shown as text, so that it has the same distance from other paragraphs. */
function inParagraph(node: Nodes): Nodes {
  return node.type === 'html' ? { type: 'paragraph', children: [node] } : node;
}

/** Adds a tag to the nodes before it. An end tag encloses the text after its start tag. */
function readTag(tag: Html, before: Nodes[]): void {
  const name = RAISED_END.exec(tag.value)?.[1]?.toLowerCase();
  const [start, text] = before.slice(-2);
  if (name && text?.type === 'text' && start?.type === 'html' && start.value.toLowerCase() === `<${name}>`) {
    before.splice(-2, 2, { type: 'emphasis', data: { hName: name }, children: [text] });
  } else before.push(LINE_BREAK.test(tag.value) ? { type: 'break' } : tag);
}
