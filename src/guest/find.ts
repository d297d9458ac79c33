import { escapeRegExp } from '../shared/escapeRegExp';
import type { FrameMatches } from '../shared/guestWire';

interface Piece {
  readonly node: Text;
  /** Position of this node's first character in the whole text. */
  readonly start: number;
}

const MARKS = 'dolva-found';
const ACTIVE = 'dolva-found-active';
const STYLE = `
  ::highlight(${MARKS}) { background: #ffe14d; color: #000 }
  ::highlight(${ACTIVE}) { background: #ff9632; color: #000 }`;
/** Separates blocks in the text, so that no match extends over two of them. */
const BREAK = '\0';
const SKIPPED = new Set(['SCRIPT', 'STYLE', 'NOSCRIPT', 'TEMPLATE', 'TEXTAREA', 'SELECT']);

/**
 * Static ranges, because the browser would have to update thousands of live ones on each change of the page.
 */
let places: readonly StaticRange[] = [];
const sheet = new CSSStyleSheet();
sheet.replaceSync(STYLE);

/**
 * Searches this frame and highlights the matches, because the browser's own search isn't accessible. An empty
 * text ends the search.
 */
export function search(text: string): FrameMatches {
  // A hidden frame has no size.
  const isSearched = text !== '' && innerWidth > 0 && innerHeight > 0;
  places = isSearched ? placesOf(text) : [];
  CSS.highlights.set(MARKS, highlightOf(places));
  CSS.highlights.delete(ACTIVE);
  const firstVisible = places.findIndex((place) => rangeOf(place).getBoundingClientRect().top >= 0);
  return { count: places.length, firstVisible: Math.max(0, firstVisible) };
}

export function activate(index: number | null): void {
  const place = index === null ? undefined : places[index];
  CSS.highlights.set(ACTIVE, highlightOf(place ? [place] : []));
  if (place) show(rangeOf(place));
}

function highlightOf(marked: readonly StaticRange[]): Highlight {
  const highlight = new Highlight();
  for (const place of marked) {
    highlight.add(place);
    addStyle(place.startContainer.getRootNode());
  }
  return highlight;
}

function placesOf(text: string): StaticRange[] {
  const { whole, pieces } = textOf(document.body);
  // Spaces also match line breaks in the HTML source.
  const pattern = escapeRegExp(text).replace(/\s+/g, '\\s+');
  return [...whole.matchAll(new RegExp(pattern, 'gi'))].map(({ index, 0: match }) => {
    const from = pieceAt(pieces, index);
    const to = pieceAt(pieces, index + match.length - 1);
    return new StaticRange({
      startContainer: from.node,
      startOffset: index - from.start,
      endContainer: to.node,
      endOffset: index + match.length - to.start,
    });
  });
}

function textOf(root: Element): { readonly whole: string; readonly pieces: readonly Piece[] } {
  const pieces: Piece[] = [];
  const texts: string[] = [];
  let length = 0;
  const add = (text: string) => {
    texts.push(text);
    length += text.length;
  };
  const enter = (element: Element) => {
    if (SKIPPED.has(element.tagName)) return;
    const { display, visibility } = getComputedStyle(element);
    if (display === 'none') return;
    const children = shownChildrenOf(element);
    // A range can't begin and end in different trees.
    const isOtherTree = children !== element.childNodes;
    const isBlock = isOtherTree || (!display.startsWith('inline') && display !== 'contents');
    if (isBlock || element.tagName === 'BR') add(BREAK);
    for (const child of children) {
      if (child instanceof Element) enter(child);
      else if (child instanceof Text && visibility === 'visible') {
        pieces.push({ node: child, start: length });
        add(child.data);
      }
    }
    if (isBlock) add(BREAK);
  };
  enter(root);
  return { whole: texts.join(''), pieces };
}

/** Returns the children as they are displayed, which web components define in a tree of their own. */
function shownChildrenOf(element: Element): Iterable<Node> {
  if (element.shadowRoot) return element.shadowRoot.childNodes;
  const assigned = element instanceof HTMLSlotElement ? element.assignedNodes() : [];
  return assigned.length > 0 ? assigned : element.childNodes;
}

function pieceAt(pieces: readonly Piece[], place: number): Piece {
  let low = 0;
  let high = pieces.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if ((pieces[middle] as Piece).start <= place) low = middle;
    else high = middle - 1;
  }
  return pieces[low] as Piece;
}

/**
 * Converts a static range. The page may have changed since, so the offsets are limited to the length of the
 * text.
 */
function rangeOf({ startContainer, startOffset, endContainer, endOffset }: StaticRange): Range {
  const range = document.createRange();
  range.setStart(startContainer, Math.min(startOffset, startContainer.textContent?.length ?? 0));
  range.setEnd(endContainer, Math.min(endOffset, endContainer.textContent?.length ?? 0));
  return range;
}

/** Styles of a document don't apply inside web components, so each of them gets the style as well. */
function addStyle(root: Node): void {
  if (!(root instanceof Document || root instanceof ShadowRoot)) return;
  if (!root.adoptedStyleSheets.includes(sheet)) root.adoptedStyleSheets.push(sheet);
}

function show(range: Range): void {
  const isShown = () => {
    const { top, bottom, left, right } = range.getBoundingClientRect();
    return top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth;
  };
  // A frame may itself be outside of the visible area.
  if (self === top && isShown()) return;
  range.startContainer.parentElement?.scrollIntoView({ block: 'center', inline: 'nearest' });
  // The parent element may be larger than the window.
  if (!isShown()) scrollBy({ top: range.getBoundingClientRect().top - innerHeight / 2 });
}
