import { type CSSProperties, type RefObject, useCallback, useMemo } from 'react';
import { useRangeInView } from '../../app/layout/useVisibleRows';
import { columnCountOf, type Row } from './rows';

/** Padding on both sides and the line between two columns, in pixels. */
const PADDING = 22;
const MIN_WIDTH = 44;
/** Maximum width of a column in pixels. Longer text is cut off, but copied whole. */
const MAX_WIDTH = 380;
/** Number of characters that are measured. They fill the widest column. */
const MEASURED_CHARS = 80;
/** Share of the longest text's length from which a text is measured. Shorter texts are hardly ever wider. */
const MEASURED_SHARE = 0.8;
const MAX_MEASURED = 200;

/** Returns the left edge of each column in pixels, followed by the right edge of the last one. */
export function columnEdges(
  start: number,
  header: Row,
  rows: readonly Row[],
  titleCount: number,
): readonly number[] {
  const columnCount = columnCountOf(header, rows);
  const longest = Array.from({ length: columnCount }, () => 0);
  const table = rows.slice(titleCount);
  for (const row of table) {
    row.forEach((text, column) => {
      longest[column] = Math.max(longest[column] ?? 0, text.length);
    });
  }
  const pen = document.createElement('canvas').getContext('2d');
  if (pen) pen.font = `500 12px ${getComputedStyle(document.body).fontFamily}`;
  // The table draws digits and hyphens as wide as the widest digit, which a canvas can't do.
  const drawn = (text: string) => text.slice(0, MEASURED_CHARS).replace(/[\d-]/g, '0');
  const widthOf = (text: string) => (pen?.measureText(text).width ?? MAX_WIDTH) * 1.04;

  const limited = (width: number) => Math.min(MAX_WIDTH, Math.ceil(width) + PADDING);

  const edges = [start];
  let edge = start;
  longest.forEach((length, column) => {
    // The longest text isn't always the widest: a date is wider than a word of the same length.
    const texts = new Set([drawn(header[column] ?? '')]);
    for (const row of table) {
      const text = row[column] ?? '';
      if (text.length >= length * MEASURED_SHARE && texts.size < MAX_MEASURED) texts.add(drawn(text));
    }
    edge += Math.max(MIN_WIDTH, limited(Math.max(...[...texts].map(widthOf))));
    edges.push(edge);
  });
  const ends = rows.slice(0, titleCount).map((row) => {
    const at = row.findIndex(Boolean);
    return (edges[at] ?? 0) + limited(widthOf(drawn(row[at] ?? '')));
  });
  return [...edges.slice(0, -1), Math.max(edge, ...ends)];
}

export interface PlacedColumn {
  readonly index: number;
  readonly style: CSSProperties;
}

/** Returns the columns to draw: those in view and those of `held`, which must always be in the page. */
export function useColumnsInView(
  ref: RefObject<HTMLElement | null>,
  edges: readonly number[],
  held: readonly number[],
): readonly PlacedColumn[] {
  const { first, end } = useRangeInView(
    ref,
    useCallback(
      ({ scrollLeft, clientWidth }) => {
        const columns = edges.length - 1;
        const after = (x: number) => edges.findIndex((edge) => edge > x);
        const beyond = after(scrollLeft + clientWidth);
        return {
          first: Math.max(0, after(scrollLeft) - 2),
          end: beyond < 0 ? columns : Math.min(columns, beyond),
        };
      },
      [edges],
    ),
  );
  return useMemo(
    () =>
      inOrder(first, end, held).flatMap((index) => {
        const [left, right] = edges.slice(index, index + 2);
        return left === undefined || right === undefined
          ? []
          : { index, style: { left, width: right - left } };
      }),
    [first, end, held, edges],
  );
}

/** Returns the indexes in the table's order, which the browser follows when it selects. */
export function inOrder(first: number, end: number, held: readonly number[]): readonly number[] {
  const inView = Array.from({ length: Math.max(0, end - first) }, (_, at) => first + at);
  return [...new Set([...inView, ...held])].sort((a, b) => a - b);
}
