/*
 * These functions describe to the agent where a selected text is in its document, and read the text where the
 * browser's own plain text would lose its line breaks.
 */

function elementOf(node: Node | null): Element | null {
  return node instanceof Element ? node : (node?.parentElement ?? null);
}

/** Returns the number of the page that contains a node, or 0 outside of all pages. */
function pageOfNode(node: Node | null): number {
  const page = elementOf(node)?.closest<HTMLElement>('[data-page]')?.dataset.page;
  return Math.max(0, Number(page) || 0);
}

function pagesLocator(startPage: number, endPage: number): string | null {
  const pages = [startPage, endPage].filter((page) => page > 0);
  if (pages.length === 0) return null;
  const first = Math.min(...pages);
  const last = Math.max(...pages);
  return first === last ? `Page ${first}` : `Pages ${first}–${last}`;
}

export function locatePages({ startContainer, endContainer }: Range): string | null {
  return pagesLocator(pageOfNode(startContainer), pageOfNode(endContainer));
}

/**
 * Returns the text with its line breaks, which are elements in the text layer of a page. Each page begins on
 * a new line.
 */
export function readRangeText(range: Range): string {
  let text = '';
  const read = (node: Node) => {
    if (node instanceof Text) text += node.data;
    else if (node.nodeName === 'BR') text += '\n';
    else {
      if (node instanceof HTMLElement && node.dataset.page) text += '\n';
      for (const child of node.childNodes) read(child);
    }
  };
  read(range.cloneContents());
  return text.replace(/\n{3,}/g, '\n\n');
}

const HEADING_LENGTH = 60;

/** Returns the last heading before the selection. */
export function sectionLocator(range: Range, root: Element | null): string | null {
  let section: string | null = null;
  for (const heading of root?.querySelectorAll('h1, h2, h3, h4, h5, h6') ?? []) {
    const start = range.startContainer;
    const isBefore =
      heading.contains(start) || heading.compareDocumentPosition(start) & Node.DOCUMENT_POSITION_FOLLOWING;
    if (!isBefore) break;
    section = heading.textContent.replace(/\s+/g, ' ').trim() || section;
  }
  if (section === null) return null;
  return `Section “${section.length > HEADING_LENGTH ? `${section.slice(0, HEADING_LENGTH - 1)}…` : section}”`;
}
