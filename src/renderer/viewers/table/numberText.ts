import { format, getFormatFromId, isDateFormat } from 'numfmt';

/** Formats that leave the order of day, month and year to the user's system settings, with their numbers. */
const SYSTEM_FORMATS: ReadonlyMap<string, number> = new Map([
  ['m/d/yy', 14],
  ['m/d/yy h:mm', 22],
]);
/** Matches the language of a format, as in `[$-407]` or, after a currency, `[$€-407]`. */
const LANGUAGE = /(?<=\[\$[^\]-]*)-[^\]]*/g;
/** Matches quoted text, escaped characters, halves of the day, and slashes between day, month and year. */
const DATE_PARTS = /"[^"]*"|\\.|am\/pm|a\/p|\//gi;
/** Matches hours, minutes or seconds that aren't limited to a day or an hour. */
const DURATION = /\[(?:h+|m+|s+)\]/i;
/** Number of days between the two dates from which workbooks count. */
export const DAYS_TO_1904 = 1462;

/**
 * Formats a number or date as its number format says and, where this leaves it open, in the user's language.
 * `is1904` says whether the workbook counts its days from 1904.
 */
export function numberText(value: number, code: string, language: string, is1904 = false): string {
  const isDate = isDateFormat(code);
  const isDuration = DURATION.test(code);
  const days = isDate && is1904 && !isDuration ? value + DAYS_TO_1904 : value;
  // No date is before 1900, but a duration can be negative.
  const options = { locale: language, dateSpanLarge: isDuration };
  // The language of a format only applies to its dates.
  const pattern = isDate ? datePattern(code, language) : code.replaceAll(LANGUAGE, '');
  try {
    return format(pattern, days, options);
  } catch {
    // The library doesn't know the format.
    return format('General', value, options);
  }
}

/** Returns the format of a date in which the user's language has replaced what the format leaves open. */
function datePattern(code: string, language: string): string {
  const systemFormat = SYSTEM_FORMATS.get(code);
  if (systemFormat !== undefined) return getFormatFromId(systemFormat, language);
  if (code.startsWith('[$-')) return code;
  const [separator = '/'] = /[^dmy]/.exec(getFormatFromId(14, language)) ?? [];
  return code.replaceAll(DATE_PARTS, (part) => (part === '/' ? `\\${separator}` : part));
}
