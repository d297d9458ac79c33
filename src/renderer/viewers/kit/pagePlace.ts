/** The column of pages in a scrolling element; each carries its number in `data-page`. */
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

/** A point of a document, told by its page so that it holds at any zoom. */
export interface PagePlace {
  /** The page's index. */
  readonly page: number;
  /** In parts of the page's width and height; beyond 0 and 1 it lies beside the page. */
  readonly x: number;
  readonly y: number;
}

/** The index of the last page that begins at or above a height in the view; the first page at least. */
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

/** What lies under a point of the view, told from its top left corner. */
export function placeAt(view: HTMLElement, pages: Pages, point: Point): PagePlace | null {
  const page = pageAt(view, pages, point.y);
  const box = pages[page]?.getBoundingClientRect();
  if (!box?.width || !box.height) return null;
  const { left, top } = view.getBoundingClientRect();
  return { page, x: (left + point.x - box.left) / box.width, y: (top + point.y - box.top) / box.height };
}

/** Scrolls until the place lies under the point. */
export function showPlace(view: HTMLElement, pages: Pages, place: PagePlace | null, point: Point): void {
  const box = place && pages[place.page]?.getBoundingClientRect();
  if (!box) return;
  const { left, top } = view.getBoundingClientRect();
  view.scrollBy({
    left: box.left + place.x * box.width - left - point.x,
    top: box.top + place.y * box.height - top - point.y,
    behavior: 'instant',
  });
}
