/** The pages in a scrolling element, each with its number in `data-page`. */
export type Pages = ArrayLike<HTMLElement>;

export function pagesOf(view: HTMLElement): Pages {
  return view.querySelectorAll<HTMLElement>('[data-page]');
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** The top left corner of the view. */
export const CORNER: Point = { x: 0, y: 0 };

/** A position in a document, relative to its page so that it is valid at any zoom. */
export interface PagePlace {
  /** Index of the page. */
  readonly page: number;
  /** Fractions of the page's width and height. A position outside 0 to 1 is beside the page. */
  readonly x: number;
  readonly y: number;
}

/** Returns the index of the last page that begins at or above the height `y` in the view, or 0. */
export function pageAt(view: HTMLElement, pages: Pages, y: number): number {
  const line = view.getBoundingClientRect().top + y;
  let first = 0;
  let last = pages.length - 1;
  while (first < last) {
    const middle = Math.ceil((first + last) / 2);
    if ((pages[middle]?.getBoundingClientRect().top ?? 0) <= line) first = middle;
    else last = middle - 1;
  }
  return first;
}

/** Returns the position in the document at a point, which is relative to the top left corner of the view. */
export function placeAt(view: HTMLElement, pages: Pages, point: Point): PagePlace | null {
  const page = pageAt(view, pages, point.y);
  const box = pages[page]?.getBoundingClientRect();
  if (!box?.width || !box.height) return null;
  const { left, top } = view.getBoundingClientRect();
  return { page, x: (left + point.x - box.left) / box.width, y: (top + point.y - box.top) / box.height };
}

/**
 * Scrolls until the position is at the point. If a new version of the document has fewer pages, the last one is
 * shown.
 */
export function showPlace(view: HTMLElement, pages: Pages, place: PagePlace | null, point: Point): void {
  const box = place && pages[Math.min(place.page, pages.length - 1)]?.getBoundingClientRect();
  if (!box) return;
  const { left, top } = view.getBoundingClientRect();
  view.scrollBy({
    left: box.left + place.x * box.width - left - point.x,
    top: box.top + place.y * box.height - top - point.y,
    behavior: 'instant',
  });
}
