/**
 * Maximum number of elements that an SVG repeats with `<use>`. The browser creates each of them, during which
 * the page is blocked.
 */
const MAX_COPIES = 300_000;

/**
 * Whether an SVG would freeze the page. A file of a few hundred bytes can repeat a group ten times, the result
 * ten times again, and so on.
 */
export function isHeavySvg(bytes: Uint8Array): boolean {
  const text = new TextDecoder().decode(bytes);
  if (!text.includes('<use')) return false;
  const svg = new DOMParser().parseFromString(text, 'image/svg+xml');
  const known = new Map<Element, number>();
  /** Returns the number of elements in an element, including those that it repeats. */
  const weightOf = (element: Element): number => {
    const found = known.get(element);
    if (found !== undefined) return found;
    // Browsers ignore an element that contains itself.
    known.set(element, 0);
    const link = element.localName === 'use' && [...element.attributes].find((a) => a.localName === 'href');
    const repeated = link ? svg.getElementById(link.value.slice(1)) : null;
    const parts = [...element.children, ...(repeated ? [repeated] : [])];
    const weight = parts.reduce((sum, part) => sum + weightOf(part), 1);
    known.set(element, weight);
    return weight;
  };
  return weightOf(svg.documentElement) - svg.querySelectorAll('*').length > MAX_COPIES;
}
