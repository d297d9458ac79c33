/** Places at which a text stands in a line, as indexes of its first characters. */
export interface Occurrences {
  /** Places at which the text stands alone. */
  readonly alone: readonly number[];
  /** Longer words, codes or numbers that contain the text, once for each place. */
  readonly within: readonly { readonly at: number; readonly whole: string }[];
}

const WORD = /[\p{L}\p{M}\p{N}_]+/gu;

/**
 * Matches a number with its sign, separators and unit, or a code such as "D-01". A space only separates groups of
 * three digits.
 */
const NUMBER =
  /(?:(?<![\p{L}\p{N}])[-+−])?[\p{L}\p{M}\p{N}_]+(?:(?:-|(?<=\p{N})[.,:/'’](?=\p{N})|(?<=(?<![\p{L}\p{N}_-])[1-9]\p{N}{0,2}(?:[ \u00a0\u2009\u202f]\p{N}{3}){0,6})[ \u00a0\u2009\u202f](?=\p{N}{3}(?!\p{N})))[\p{L}\p{M}\p{N}_]+)*/gu;

/**
 * Finds a text in a line. A text with digits never stands alone within a longer number or code, such as 80 in
 * "180", "80,5" or "D-80".
 */
export function occurrencesOf(text: string, line: string, commasSeparate: boolean): Occurrences {
  const separated = commasSeparate ? withoutSeparators(line) : line;
  const wholes = [...separated.matchAll(/\p{N}/u.test(text) ? NUMBER : WORD)].map(({ index, 0: whole }) => ({
    start: index,
    end: index + whole.length,
  }));
  const alone: number[] = [];
  const within: { at: number; whole: string }[] = [];
  for (let at = line.indexOf(text); at >= 0; at = line.indexOf(text, at + text.length)) {
    const cuts = [at, at + text.length];
    const cut = wholes.find(({ start, end }) => cuts.some((place) => start < place && place < end));
    if (cut) within.push({ at, whole: line.slice(cut.start, cut.end) });
    else alone.push(at);
  }
  return { alone, within };
}

/** Replaces the commas between cells, so that only those within a quoted cell can belong to a number. */
function withoutSeparators(line: string): string {
  return line.replace(/"[^"]*"|,/g, (part) => (part === ',' ? ';' : part));
}

/** Whether commas separate the cells of a file. Other tables may have decimal commas. */
export function hasCommasBetweenCells(file: string, content: string): boolean {
  const [header = ''] = content.split('\n', 1);
  return /\.csv$/i.test(file) && header.includes(',') && !/[;\t]/.test(header);
}
