import { nodesOf, type WordFile } from './wordFile';

/** Height of a single line in most fonts, per size of the font. */
const SINGLE = 1.2;
/** Usual size of a text in points, for which the least height of its lines is chosen. */
const TEXT_SIZE = 11;

/**
 * Corrects the line heights of a document. The library takes the size of the font for the height of a single
 * line, and adds both where a document only states the least height.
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
  const [, least] = /^calc\(100% \+ (.+)pt\)$/.exec(height) ?? [];
  // A plain number also fits the larger letters of a heading.
  if (least) return String(Math.max(SINGLE, Number(least) / TEXT_SIZE));
  return /^[\d.]+$/.test(height) ? String(SINGLE * Number(height)) : height;
}
