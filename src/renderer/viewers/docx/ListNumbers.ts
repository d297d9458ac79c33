/** One level of a list. */
export interface ListLevel {
  readonly start: number;
  /** Word's name of the number format, such as `upperRoman`. */
  readonly format: string;
  /** Text of the whole number. `%1` to `%9` stand for the numbers of the levels. */
  readonly text: string;
  /** Whether all parts are written in digits, whatever the format of their levels. */
  readonly isLegal: boolean;
  /** Number of upper levels that let this one begin again, or null for all. */
  readonly restartsAfter: number | null;
  /** Style whose paragraphs belong to this level. */
  readonly style: string | null;
}

export interface List {
  /** Lists with the same definition continue each other. */
  readonly definition: string;
  readonly levels: readonly (ListLevel | undefined)[];
  /** Levels that don't continue another list, but begin at their own start. */
  readonly restarts: ReadonlySet<number>;
}

/** Counts the paragraphs of numbered lists as Word does. */
export class ListNumbers {
  /** Last number of each level, keyed by the definition of the list. */
  readonly #counts = new Map<string, (number | undefined)[]>();
  readonly #begun = new Set<string>();

  constructor(private readonly lists: ReadonlyMap<string, List>) {}

  /**
   * Returns the number of the next paragraph, or null if the paragraph has a bullet, no list, or a number format
   * of another script.
   */
  next(id: string, level: number): string | null {
    const list = this.lists.get(id);
    const own = list?.levels[level];
    if (!list || !own) return null;
    const counts = this.#counts.get(list.definition) ?? [];
    this.#counts.set(list.definition, counts);
    const key = `${id} ${level}`;
    const last = list.restarts.has(level) && !this.#begun.has(key) ? undefined : counts[level];
    this.#begun.add(key);
    counts[level] = last === undefined ? own.start : last + 1;
    // An upper level that has no paragraph yet counts as begun.
    for (let upper = 0; upper < level; upper++) counts[upper] ??= list.levels[upper]?.start ?? 1;
    for (let lower = level + 1; lower < counts.length; lower++) {
      if (level < (list.levels[lower]?.restartsAfter ?? lower)) counts[lower] = undefined;
    }
    if (own.format === 'bullet') return null;
    let isKnown = true;
    const text = own.text.replaceAll(/%([1-9])/g, (_, digit) => {
      const part = Number(digit) - 1;
      const { format = 'decimal' } = list.levels[part] ?? {};
      const write = FORMATS[own.isLegal && format !== 'none' ? 'decimal' : format];
      isKnown &&= write !== undefined;
      return write?.(counts[part] ?? 1) ?? '';
    });
    return isKnown ? text : null;
  }
}

const FORMATS: Readonly<Record<string, (count: number) => string>> = {
  decimal: String,
  decimalZero: (count) => String(count).padStart(2, '0'),
  lowerLetter: (count) => letters(count).toLowerCase(),
  upperLetter: letters,
  lowerRoman: (count) => roman(count).toLowerCase(),
  upperRoman: roman,
  none: () => '',
};

/** Returns A to Z, then AA, BB and so on. */
function letters(count: number): string {
  if (count < 1) return '';
  return String.fromCharCode(65 + ((count - 1) % 26)).repeat(Math.min(Math.ceil(count / 26), 100));
}

const ROMAN: readonly (readonly [value: number, digits: string])[] = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
];

function roman(count: number): string {
  if (count > 32_767) return String(count);
  let rest = count;
  let text = '';
  for (const [value, digits] of ROMAN) {
    while (rest >= value) {
      text += digits;
      rest -= value;
    }
  }
  return text;
}
