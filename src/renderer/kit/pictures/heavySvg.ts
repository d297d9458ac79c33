/**
 * Maximum number of elements that an SVG repeats with `<use>`. The browser creates each of them, during which
 * the page is blocked.
 */
const MAX_COPIES = 300_000;
/** The same for elements in patterns, masks and markers, which the browser draws again for each use. */
const MAX_DRAWN_AGAIN = 3_000_000;

const SVG_DATA = /^data:image\/svg/i;
const LOCAL_URL = /url\(\s*["']?#([^"')]+)/g;
const STYLE_RULE = /([^{}]+)\{([^{}]*)\}/g;

export const HEAVY_SVG = 'This image repeats its parts so often that it would freeze the window.';

/**
 * Whether an SVG would freeze the page. A file of a few hundred bytes can repeat a group ten times, the result
 * ten times again, and so on.
 */
export function isHeavySvg(bytes: Uint8Array): boolean {
  return isHeavy(new TextDecoder(encodingOf(bytes)).decode(bytes));
}

/** Whether a `data:` address contains an SVG that would freeze the page. */
export function isHeavySvgUrl(address: string): boolean {
  if (!SVG_DATA.test(address)) return false;
  const comma = address.indexOf(',');
  // Browsers accept a percent sign that begins no code, as in `width='100%'`.
  const content = address.slice(comma + 1).replace(/%(?![\da-f]{2})/gi, '%25');
  try {
    if (!/;\s*base64\s*$/i.test(address.slice(0, comma))) return isHeavy(decodeURIComponent(content));
    return isHeavySvg(Uint8Array.from(atob(decodeURIComponent(content)), (sign) => sign.charCodeAt(0)));
  } catch {
    // The browser may be able to read what this function can't.
    return true;
  }
}

function encodingOf([first = 0, second = 0]: Uint8Array): string {
  if (first === 0xfe || first === 0) return 'utf-16be';
  return (first === 0xff && second === 0xfe) || second === 0 ? 'utf-16le' : 'utf-8';
}

function isHeavy(text: string): boolean {
  // Entities can contain any of the others.
  if (!/<!ENTITY|\buse\b|url\(|data:image/i.test(text)) return false;
  const svg = new DOMParser().parseFromString(text, 'image/svg+xml');
  const elements = [...svg.querySelectorAll('*')];
  const copied = new Map<Element, Element[]>();
  const drawn = new Map<Element, Element[]>();
  const refer = (references: typeof copied, from: Element, id: string) => {
    const target = svg.getElementById(id);
    if (!target) return;
    const known = references.get(from);
    if (known) known.push(target);
    else references.set(from, [target]);
  };

  for (const element of elements) {
    for (const { localName, value } of element.attributes) {
      if (SVG_DATA.test(value) && isHeavySvgUrl(value)) return true;
      if (localName === 'href' && value.startsWith('#') && element.localName !== 'a') {
        refer(element.localName === 'use' ? copied : drawn, element, value.slice(1));
      }
      for (const [, id = ''] of value.matchAll(LOCAL_URL)) refer(drawn, element, id);
    }
  }
  for (const { textContent } of svg.querySelectorAll('style')) {
    for (const [, selector = '', rule = ''] of textContent.matchAll(STYLE_RULE)) {
      for (const [, id = ''] of rule.matchAll(LOCAL_URL)) {
        for (const element of matching(svg, selector)) refer(drawn, element, id);
      }
    }
  }

  try {
    const copies = weigh(svg.documentElement, [copied]) - elements.length;
    return (
      copies > MAX_COPIES || weigh(svg.documentElement, [copied, drawn]) - elements.length > MAX_DRAWN_AGAIN
    );
  } catch {
    // Nested so deeply that the stack overflows.
    return true;
  }
}

function matching(svg: Document, selector: string): Iterable<Element> {
  try {
    return svg.querySelectorAll(selector);
  } catch {
    return [];
  }
}

/** Returns the number of elements in an element, including those that it refers to. */
function weigh(root: Element, references: readonly ReadonlyMap<Element, readonly Element[]>[]): number {
  const known = new Map<Element, number>();
  const weightOf = (element: Element): number => {
    const found = known.get(element);
    if (found !== undefined) return found;
    // Browsers ignore an element that contains itself.
    known.set(element, 0);
    let weight = 1;
    for (const child of element.children) weight += weightOf(child);
    for (const map of references) for (const target of map.get(element) ?? []) weight += weightOf(target);
    known.set(element, weight);
    return weight;
  };
  return weightOf(root);
}
