/** The picked rows of a list, by index. */
export interface Selection {
  readonly picked: ReadonlySet<number>;
  /** Row from which the arrow keys move, or −1. */
  readonly cursor: number;
  /** Row at which a range begins, or −1. */
  readonly anchor: number;
}

export const NOTHING: Selection = { picked: new Set(), cursor: -1, anchor: -1 };

export function pickOne(row: number): Selection {
  return { picked: new Set([row]), cursor: row, anchor: row };
}

export function pickRange(selection: Selection, to: number): Selection {
  const anchor = selection.anchor < 0 ? to : selection.anchor;
  const [first, last] = anchor < to ? [anchor, to] : [to, anchor];
  const picked = new Set(Array.from({ length: last - first + 1 }, (_, at) => first + at));
  return { picked, cursor: to, anchor };
}

export function togglePick(selection: Selection, row: number): Selection {
  const picked = new Set(selection.picked);
  if (!picked.delete(row)) picked.add(row);
  return { picked, cursor: row, anchor: row };
}
