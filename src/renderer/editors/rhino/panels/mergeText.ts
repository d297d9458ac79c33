interface Change {
  /** Start of the replaced range in the original text. */
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

/** Returns the only range in which two texts differ. */
function changeBetween(before: string, after: string): Change {
  const most = Math.min(before.length, after.length);
  let from = 0;
  while (from < most && before[from] === after[from]) from += 1;
  let end = 0;
  while (end < most - from && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  return { from, to: before.length - end, text: after.slice(from, after.length - end) };
}

/** Merges two changes of the same text. If they overlap, both texts are kept, one after the other. */
export function mergeText(before: string, mine: string, theirs: string): string {
  if (theirs === before || theirs === mine) return mine;
  const own = changeBetween(before, mine);
  const other = changeBetween(before, theirs);
  const apply = (text: string, { from, to, text: put }: Change) => text.slice(0, from) + put + text.slice(to);
  if (own.from > other.to) return apply(apply(before, own), other);
  if (own.to < other.from) return apply(apply(before, other), own);
  const isApart = other.text === '' || own.text === '' || /\s$/.test(other.text) || /^\s/.test(own.text);
  const gap = isApart ? '' : '\n';
  const from = Math.min(own.from, other.from);
  const to = Math.max(own.to, other.to);
  return apply(before, { from, to, text: other.text + gap + own.text });
}
