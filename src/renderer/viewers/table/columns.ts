import { type CSSProperties, type RefObject, useCallback, useMemo } from 'react';
import { useRangeInView } from '../../app/layout/useVisibleRows';
import { columnCountOf, type Row } from './rows';

/** Both sides and the line between two columns. */
const PADDING = 22;
const NARROWEST = 44;
/** A longer text is cut off; the whole of it can still be copied. */
const WIDEST = 380;
/** Enough to fill the widest column. */
const MEASURED_CHARS = 80;
/** Of the longest text's letters; shorter ones are hardly ever wider. */
const NEARLY = 0.8;
const MOST_MEASURED = 200;

/** Where the columns begin, and at the end where the last one ends. */
export function columnEdges(start: number, header: Row, rows: readonly Row[]): readonly number[] {
  const columnCount = columnCountOf(header, rows);
  const longest = Array.from({ length: columnCount }, () => 0);
  for (const row of rows) {
    row.forEach((text, column) => {
      longest[column] = Math.max(longest[column] ?? 0, text.length);
    });
  }
  const pen = document.createElement('canvas').getContext('2d');
  if (pen) pen.font = `500 12px ${getComputedStyle(document.body).fontFamily}`;
  // The table sets all figures as wide as the widest, and hyphens too, which a canvas can't.
  const drawn = (text: string) => text.slice(0, MEASURED_CHARS).replace(/[\d-]/g, '0');
  const widthOf = (text: string) => (pen?.measureText(text).width ?? WIDEST) * 1.04;

  const edges = [start];
  let edge = start;
  longest.forEach((length, column) => {
    // A date is wider than a word with as many letters, and some words are wider than others.
    const texts = new Set([drawn(header[column] ?? '')]);
    for (const row of rows) {
      const text = row[column] ?? '';
      if (text.length >= length * NEARLY && texts.size < MOST_MEASURED) texts.add(drawn(text));
    }
    const width = Math.ceil(Math.max(...[...texts].map(widthOf))) + PADDING;
    edge += Math.min(WIDEST, Math.max(NARROWEST, width));
    edges.push(edge);
  });
  return edges;
}

export interface PlacedColumn {
  readonly index: number;
  readonly style: CSSProperties;
}

/** The columns to draw: those in view and those that must stay. */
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

/** In the order of the table, as the browser goes by it when it selects. */
export function inOrder(first: number, end: number, held: readonly number[]): readonly number[] {
  const inView = Array.from({ length: Math.max(0, end - first) }, (_, at) => first + at);
  return [...new Set([...inView, ...held])].sort((a, b) => a - b);
}
