/** Characters that people and language models confuse, keyed by the plain character. */
const LOOK_ALIKES: Readonly<Record<string, string>> = {
  ' ': '\u00a0\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u202f\u3000',
  "'": '‘’‚‛′',
  '"': '“”„‟″',
  '-': '\u2010\u2011‒–—−',
  // Invisible characters.
  '': '\u00ad\u200b\u2060\ufeff',
};

const PLAIN: ReadonlyMap<string, string> = new Map(
  Object.entries(LOOK_ALIKES).flatMap(([plain, others]) => Array.from(others, (other) => [other, plain])),
);

const ANY_LOOK_ALIKE = new RegExp(`[${[...PLAIN.keys()].join('')}]`, 'g');

/** Returns a text in which characters that look the same are the same. */
export function withoutLookAlikes(text: string): string {
  return text.normalize('NFC').replace(ANY_LOOK_ALIKE, (sign) => PLAIN.get(sign) ?? sign);
}

interface FoldedText {
  readonly text: string;
  /** Start and end in the original text, for each character of the folded one. */
  readonly places: readonly (readonly [start: number, end: number])[];
}

function foldLookAlikes(original: string): FoldedText {
  const places: [number, number][] = [];
  let text = '';
  // An accent may be a character of its own.
  for (const { 0: sign, index } of original.matchAll(/[\s\S]\p{M}*/gu)) {
    const folded = PLAIN.get(sign) ?? sign.normalize('NFC');
    for (const _unit of folded.split('')) places.push([index, index + sign.length]);
    text += folded;
  }
  return { text, places };
}

/** Whether a position in the folded text is within a character of the original one. */
function isWithinCharacter({ places }: FoldedText, position: number): boolean {
  const [before, next] = [places[position - 1], places[position]];
  return before !== undefined && before[0] === next?.[0];
}

/** A passage of a text, with what will replace it. */
export interface Passage {
  readonly start: number;
  readonly end: number;
  readonly replacement: string;
}

/**
 * Finds all places of a passage in a text. If there is no exact match, characters that look the same count as
 * equal. Where old and new passage agree, the text then keeps its own characters.
 */
export function findPassage(text: string, old: string, next: string): readonly Passage[] {
  const exact = placesOf(text, old).map((start) => ({ start, end: start + old.length, replacement: next }));
  if (exact.length > 0) return exact;
  const [all, wanted, changed] = [text, old, next].map(foldLookAlikes) as [
    FoldedText,
    FoldedText,
    FoldedText,
  ];
  const { length } = wanted.text;
  const most = Math.min(length, changed.text.length);
  const isCut = (position: number, fromEnd: boolean) =>
    [wanted, changed].some((part) =>
      isWithinCharacter(part, fromEnd ? part.text.length - position : position),
    );
  let before = 0;
  while (before < most && wanted.text[before] === changed.text[before]) before += 1;
  while (isCut(before, false)) before -= 1;
  let after = 0;
  while (after < most - before && wanted.text.at(-1 - after) === changed.text.at(-1 - after)) after += 1;
  while (isCut(after, true)) after -= 1;

  const startOf = ({ places }: FoldedText, at: number) => places[at]?.[0] ?? places.at(-1)?.[1] ?? 0;
  const endOf = ({ places }: FoldedText, at: number) => places[at - 1]?.[1] ?? 0;
  const found = placesOf(all.text, wanted.text).filter(
    (at) => !isWithinCharacter(all, at) && !isWithinCharacter(all, at + length),
  );
  return found.map((at) => {
    const [start, end] = [startOf(all, at), endOf(all, at + length)];
    const kept = text.slice(start, before === 0 ? start : endOf(all, at + before));
    const rest = text.slice(after === 0 ? end : startOf(all, at + length - after), end);
    const middle = next.slice(
      before === 0 ? 0 : endOf(changed, before),
      after === 0 ? next.length : startOf(changed, changed.text.length - after),
    );
    return { start, end, replacement: kept + middle + rest };
  });
}

/** Returns the positions of a part in a text. They may overlap. */
function placesOf(text: string, part: string): readonly number[] {
  const places: number[] = [];
  if (part === '') return places;
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1)) places.push(at);
  return places;
}
