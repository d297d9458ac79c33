/** Position of a floating picture or shape along one axis. */
export interface Offset {
  /** What the position is measured from, such as `page`, `margin` or `column`. */
  readonly from: string;
  /** Word for the alignment, such as `right` or `bottom`, or null for a distance. */
  readonly align: string | null;
  /** Distance as a CSS length. */
  readonly distance: string;
  /** Width or height of the picture or shape as a CSS length. */
  readonly size: string;
}

const SHARE_BEFORE: Readonly<Record<string, number>> = { center: 0.5, right: 1, outside: 1, bottom: 1 };

/**
 * Returns CSS that places an element as Word does. The page must be the element that positions it, and have
 * passed `exposeMargins`. What isn't placed on the page keeps its position in the text, and is moved by its
 * distance.
 */
export function positionOnPage(x: Offset, y: Offset): Readonly<Record<string, string>> {
  const left = alongPage(x, 'left', 'right');
  const top = alongPage(y, 'top', 'bottom');
  return {
    ...(left ? { left } : { 'margin-left': x.distance }),
    ...(top ? { top } : { 'margin-top': y.distance }),
  };
}

function alongPage({ from, align, distance, size }: Offset, start: string, end: string): string | null {
  const before = `var(--docx-margin-${start})`;
  const after = `var(--docx-margin-${end})`;
  const areas: Readonly<Record<string, readonly [before: string, after: string]>> = {
    page: ['0px', '0px'],
    margin: [before, after],
    [`${start}Margin`]: ['0px', `100% - ${before}`],
    [`${end}Margin`]: [`100% - ${after}`, '0px'],
  };
  // Nearly all pages have only one column.
  const area = areas[from === 'column' ? 'margin' : from];
  if (!area) return null;
  if (!align) return `calc(${area[0]} + ${distance})`;
  const free = `100% - (${area[0]}) - (${area[1]}) - ${size}`;
  return `calc(${area[0]} + (${free}) * ${SHARE_BEFORE[align] ?? 0})`;
}

/** Tells the style sheet the margins of a page, which the library only writes as its padding. */
export function exposeMargins(page: HTMLElement): void {
  for (const side of ['left', 'right', 'top', 'bottom']) {
    page.style.setProperty(`--docx-margin-${side}`, page.style.getPropertyValue(`padding-${side}`) || '72pt');
  }
}
