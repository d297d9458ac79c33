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
  const myChange = changeBetween(before, mine);
  const theirChange = changeBetween(before, theirs);
  const apply = (text: string, { from, to, text: put }: Change) => text.slice(0, from) + put + text.slice(to);
  if (myChange.from > theirChange.to) return apply(apply(before, myChange), theirChange);
  if (myChange.to < theirChange.from) return apply(apply(before, theirChange), myChange);
  const isApart =
    theirChange.text === '' ||
    myChange.text === '' ||
    /\s$/.test(theirChange.text) ||
    /^\s/.test(myChange.text);
  const gap = isApart ? '' : '\n';
  const from = Math.min(myChange.from, theirChange.from);
  const to = Math.max(myChange.to, theirChange.to);
  return apply(before, { from, to, text: theirChange.text + gap + myChange.text });
}
