import { nodesOf, type WordFile } from './wordFile';

/** Height of a single line in most fonts, as a multiple of the font size. */
const SINGLE = 1.2;
/** Usual font size in points, for which documents choose the minimum height of their lines. */
const TEXT_SIZE = 11;

/**
 * Corrects the line heights of a document. The library takes the font size for the height of a single line, and
 * adds it to the minimum height where a document states one.
 */
export function correctLineHeights({ parts, stylesPart }: WordFile): void {
  const styles = (stylesPart?.styles ?? []).flatMap((style) => style.styles.map(({ values }) => values));
  const paragraphs = parts.flatMap((part) => [...nodesOf(part)]).map(({ cssStyle }) => cssStyle);
  for (const css of [...styles, ...paragraphs]) {
    const height = css?.['line-height'];
    if (css && height) css['line-height'] = corrected(height);
  }
}

function corrected(height: string): string {
  const [, minimum] = /^calc\(100% \+ (.+)pt\)$/.exec(height) ?? [];
  // A plain number also fits the larger letters of a heading.
  if (minimum) return String(Math.max(SINGLE, Number(minimum) / TEXT_SIZE));
  return /^[\d.]+$/.test(height) ? String(SINGLE * Number(height)) : height;
}
