import { readRangeText } from '../kit/selection/locators';
import type { PdfDocument } from './PdfDocument';

/** Returns the pages that a range touches, in their order. None if it lies within a single page. */
export function selectedPages(range: Range): readonly HTMLElement[] {
  const { commonAncestorContainer: root } = range;
  if (!(root instanceof Element)) return [];
  return [...root.querySelectorAll<HTMLElement>('[data-page]')].filter((page) => range.intersectsNode(page));
}

/**
 * Returns the selected text. If it extends over several pages, the file is read, because only pages near the
 * visible area have a text layer.
 */
export function readSelection(pdf: PdfDocument, range: Range): string | Promise<string> {
  const pages = selectedPages(range);
  // Pages that are only partly selected are read at once, because their text layers can disappear meanwhile.
  const parts = pages.map((page) => (isWhole(range, page) ? null : readRangeText(partOf(range, page))));
  const firstWhole = parts.indexOf(null);
  if (pages.length === 0) return readRangeText(range);
  if (firstWhole < 0) return parts.join('\n');
  return pdf
    .plainTexts(numberOf(pages[firstWhole]), numberOf(pages[parts.lastIndexOf(null)]))
    .then((texts) => parts.map((part, index) => part ?? texts[index - firstWhole]).join('\n'));
}

const numberOf = (page: HTMLElement | undefined) => Number(page?.dataset.page);

const isWhole = (range: Range, page: Node) =>
  range.comparePoint(page, 0) === 0 && range.comparePoint(page, page.childNodes.length) === 0;

/** Returns the part of a range that lies in a page. */
function partOf(range: Range, page: Node): Range {
  const part = range.cloneRange();
  if (!page.contains(range.startContainer)) part.setStart(page, 0);
  if (!page.contains(range.endContainer)) part.setEnd(page, page.childNodes.length);
  return part;
}
