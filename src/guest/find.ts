import type { FindWay, Found } from '../shared/guestWire';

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
let active = 0;
let isStyled = false;

/**
 * Searches the page and highlights the matches, because the browser's own search isn't accessible. An empty
 * text ends the search.
 */
export function find(text: string, way: FindWay): Found {
  if (way === 'anew') {
    places = text === '' ? [] : placesOf(text);
    active = Math.max(
      0,
      places.findIndex((place) => rangeOf(place).getBoundingClientRect().top >= 0),
    );
    const marked = new Highlight();
    for (const place of places) marked.add(place);
    CSS.highlights.set(MARKS, marked);
  } else if (places.length > 0) {
    active = (active + (way === 'next' ? 1 : places.length - 1)) % places.length;
  }
  const current = places[active];
  CSS.highlights.set(ACTIVE, new Highlight(...(current ? [current] : [])));
  if (!current) return { active: 0, count: 0 };
  addStyle();
  show(rangeOf(current));
  return { active: active + 1, count: places.length };
}

function placesOf(text: string): StaticRange[] {
  const { whole, pieces } = textOf(document.body);
  // Spaces also match line breaks in the HTML source.
  const pattern = text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/\s+/g, '\\s+');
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
    const isBlock = !display.startsWith('inline') && display !== 'contents';
    if (isBlock || element.tagName === 'BR') add(BREAK);
    for (const child of element.childNodes) {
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

function addStyle(): void {
  if (isStyled) return;
  isStyled = true;
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(STYLE);
  document.adoptedStyleSheets.push(sheet);
}

function show(range: Range): void {
  const isShown = () => {
    const { top, bottom, left, right } = range.getBoundingClientRect();
    return top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth;
  };
  if (isShown()) return;
  range.startContainer.parentElement?.scrollIntoView({ block: 'center', inline: 'nearest' });
  // The parent element may be larger than the window.
  if (!isShown()) scrollBy({ top: range.getBoundingClientRect().top - innerHeight / 2 });
}
