import { SSF } from '@e965/xlsx';

/** Matches the language of a format. Such a bracket can also contain a currency, as in `[$€-407]`. */
export const LANGUAGE_ONLY = /\[\$-[^\]]*\]/g;

const BLANK = '(?:\\\\?[ \\u00a0\\u202f]|"[ \\u00a0\\u202f]+")';
/**
 * Matches a percent sign after a blank, parts that stay as they are, `General`, hyphens between digits, dots that no
 * decimals follow, and signs that the library doesn't know.
 */
const PARTS = new RegExp(
  `(?<blank>${BLANK}+)%|"[^"]*"|\\\\.|[_*].|\\[[^\\]]*\\]|(?<general>general)|(?<hyphen>(?<=[0#?])-(?=[0#?]))|(?<sign>\\.(?![0#?]|e[+-])|[^\\x00-\\x7f€])`,
  'giu',
);
const FRACTION = /[?#\d]\s*\/\s*[?#\d]/;
/** Numbers above this value stay as they are, since they have few exact decimals. */
const MAX_CORRECTED = 2 ** 31;

/** Matches decimals that are only shown if the number has them. The library knows them only without thousands. */
const OPTIONAL_DECIMALS = /(?<=,[#0]*)\.(0*)(#+)/g;
/** Matches decimals that are replaced by blanks if the number lacks them. The library rounds such numbers too much. */
const BLANK_DECIMALS = /(?<=\.[0#?]*)\?/g;
/** Matches leading zeros of a number with decimals, which the library leaves out. */
const LEADING_ZEROS = /0{2,}(?=\.0)/;
/** Matches formats whose first section is meant for numbers below a limit, such as 1, with all negative ones. */
const BELOW_LIMIT = /^(?:\[[a-z]+\])?\[<=?(?!0\])\d/i;

interface ReadableFormat {
  readonly code: string;
  /** Blank before the percent sign, which the library refuses. */
  readonly blank: string;
  readonly hasGeneral: boolean;
  readonly isRounded: boolean;
}

const formats = new Map<string, ReadableFormat>();

/** Formats a number as its number format says, with the separators of English. */
export function numberText(value: number, format: string): string {
  const { code, blank, hasGeneral, isRounded } = formats.get(format) ?? readableFormat(format);
  try {
    const [, negative] = hasGeneral && value < 0 ? code.split(';') : [];
    const text: string = negative
      ? SSF.format(negative, -value)
      : SSF.format(withDecimals(code, value), isRounded ? halfUp(value) : value);
    // The library leaves out the sign if the format has several sections.
    const sign = value < 0 && BELOW_LIMIT.test(code) && /^[^-(]*\d/.test(text) ? '-' : '';
    const [zeros = ''] = LEADING_ZEROS.exec(code) ?? [];
    const padded = text.replace(/\d+(?=\.\d)/, (digits) => digits.padStart(zeros.length, '0'));
    return sign + (blank ? padded.replaceAll('%', `${blank}%`) : padded);
  } catch {
    // The library doesn't know the format.
    return SSF.format('General', value);
  }
}

/** Returns a format that means the same to the library as the given one means to a spreadsheet program. */
function readableFormat(format: string): ReadableFormat {
  let blank = '';
  const plain = format.replaceAll(LANGUAGE_ONLY, '').replaceAll(BLANK_DECIMALS, '#');
  const code = plain.replaceAll(PARTS, (part, ...rest) => {
    const { blank: before, general, hyphen, sign } = rest.at(-1) as Record<string, string | undefined>;
    if (before) {
      blank = before.replaceAll(/["\\]/g, '');
      return '%';
    }
    // The library ignores everything after `General` if a format begins with it.
    if (general) return '""General';
    if (hyphen) return '\\-';
    return sign ? `"${sign}"` : part;
  });
  const hasGeneral = code.includes('""General');
  const isRounded = !hasGeneral && !FRACTION.test(code);
  const readable = { code, blank, hasGeneral, isRounded };
  formats.set(format, readable);
  return readable;
}

/** Replaces optional decimals by as many zeros as the number has decimals. */
const withDecimals = (code: string, value: number) =>
  code.replaceAll(OPTIONAL_DECIMALS, (_, fixed: string, optional: string) => {
    const [, decimals = ''] = halfUp(value)
      .toFixed(fixed.length + optional.length)
      .split('.');
    const shown = decimals.replace(/0+$/, '').replaceAll(/\d/g, '0').padEnd(fixed.length, '0');
    return shown && `.${shown}`;
  });

/**
 * Returns a number that is rounded as its decimal digits say. The binary number is often a little smaller: 0.285
 * would become 0.28.
 */
function halfUp(value: number): number {
  if (Number.isInteger(value) || Math.abs(value) > MAX_CORRECTED) return value;
  return Number(value.toPrecision(15)) * (1 + Number.EPSILON);
}

/** Matches a number as the reader formats it: with commas between the thousands and a decimal point. */
const FORMATTED_NUMBER = /\d[\d,]*(?:\.\d+)?|\.\d+/g;

/**
 * Returns a function that replaces the separators in formatted numbers by those of a language, as Excel does.
 * In German, for example, "1,500" would be read as one and a half.
 */
export function separatorsOf(language: string): (text: string) => string {
  const parts = new Intl.NumberFormat(language, { numberingSystem: 'latn' }).formatToParts(1_234_567.5);
  const signOf = (type: 'group' | 'decimal') => parts.find((part) => part.type === type)?.value ?? '';
  const group = signOf('group');
  const decimal = signOf('decimal');
  return (text) =>
    text.replace(FORMATTED_NUMBER, (number) =>
      number.replace(/[.,]/g, (sign) => (sign === ',' ? group : decimal)),
    );
}
