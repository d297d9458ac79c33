import { SSF } from '@e965/xlsx';
import { LANGUAGE_ONLY } from './numberText';

/** Formats that leave the order of day, month and year to the user's system settings. */
const SYSTEM_DATE = 'm/d/yy';
const SYSTEM_DATE_TIME = 'm/d/yy h:mm';
const LONG_DATE = '[$-F800]';
const TIME = '[$-F400]';

/**
 * Matches quoted text, escaped characters and conditions of a format, halves of the day, names of months and days,
 * separators, and dots that don't begin a fraction of a second.
 */
const FORMAT_PARTS = /"[^"]*"|\\.|\[[^\]]*\]|am\/pm|a\/p|m{3,5}|d{3,4}|\/|\.(?!0)/gi;

/** Matches hours, minutes or seconds that aren't limited to a day or an hour. */
const DURATION = /\[(?:h+|m+|s+)\]/i;

/** Languages that formats identify by number, keyed by the lower ten bits of that number. */
const LANGUAGES = new Map(
  '04zh 05cs 06da 07de 08el 09en 0aes 0bfi 0cfr 0ehu 10it 11ja 12ko 13nl 14nb 15pl 16pt 18ro 19ru 1ahr 1bsk 1dsv 1ftr 22uk 24sl'
    .split(' ')
    .map((entry) => [Number.parseInt(entry.slice(0, 2), 16), entry.slice(2)] as const),
);

/**
 * Formats the dates of a workbook as its number formats say and, where these leave it open, in the user's
 * language.
 */
export class DateTexts {
  /** Day, month and year in the user's order, as a number format. */
  readonly shortDate: string;
  readonly #writers = new Map<string, Intl.DateTimeFormat>();

  constructor(
    private readonly language: string,
    /** Whether the workbook counts its days from 1904. */
    private readonly is1904 = false,
  ) {
    this.shortDate = this.#shortDateParts(language)
      .map(({ type, value }) => {
        if (type === 'year') return 'yyyy';
        if (type === 'month' || type === 'day') return type.charAt(0).repeat(value.length);
        return `"${value}"`;
      })
      .join('');
  }

  /** Returns null if the number is not a date of the calendar, or the library doesn't know the format. */
  textOf(value: number, format: string): string | null {
    const options = { date1904: this.is1904 };
    try {
      // The library has no text for negative durations.
      if (value < 0 && DURATION.test(format)) return `-${SSF.format(format, -value, options)}`;
      return SSF.format(this.#formatFor(format, value), value, options) || null;
    } catch {
      return null;
    }
  }

  /** Returns a cached formatter: creating one takes longer than formatting many dates. */
  #writer(how: Intl.DateTimeFormatOptions, language: string): Intl.DateTimeFormat {
    const key = JSON.stringify([how, language]);
    const writer = this.#writers.get(key) ?? new Intl.DateTimeFormat(language, { ...how, timeZone: 'UTC' });
    this.#writers.set(key, writer);
    return writer;
  }

  /** Returns a date with a day and a month of one digit, which some languages write with two. */
  #shortDateParts(language: string): readonly Intl.DateTimeFormatPart[] {
    const how = { dateStyle: 'short', calendar: 'gregory', numberingSystem: 'latn' } as const;
    return this.#writer(how, language).formatToParts(Date.UTC(2033, 0, 4));
  }

  #formatFor(format: string, day: number): string {
    if (format === SYSTEM_DATE) return this.shortDate;
    if (format === SYSTEM_DATE_TIME) return `${this.shortDate} h:mm`;
    const time = (day - 25_569 + (this.is1904 ? 1462 : 0)) * 86_400_000;
    const write = (how: Intl.DateTimeFormatOptions, language = this.language) =>
      this.#writer(how, language).formatToParts(time);
    const whole = (how: Intl.DateTimeFormatOptions) =>
      `"${write(how)
        .map(({ value }) => value)
        .join('')}"`;
    if (format.startsWith(LONG_DATE)) return whole({ dateStyle: 'full' });
    if (format.startsWith(TIME)) return whole({ timeStyle: 'medium' });
    const language = languageOf(format) ?? this.language;
    return format.replaceAll(LANGUAGE_ONLY, '').replaceAll(FORMAT_PARTS, (part) => {
      if (part === '/') {
        const separator = this.#shortDateParts(language).find((piece) => piece.type === 'literal');
        return `"${separator?.value.trim() ?? part}"`;
      }
      // The library would read the dot as a fraction of a second, and throw.
      if (part === '.') return '"."';
      const kind = part.charAt(0).toLowerCase();
      if (kind !== 'm' && kind !== 'd') return part;
      const type = kind === 'm' ? 'month' : 'weekday';
      const length = ({ 3: 'short', 5: 'narrow' } as const)[part.length] ?? 'long';
      // The day is included because some languages write the month differently beside a day.
      const parts = write({ day: 'numeric', month: 'long', [type]: length }, language);
      return `"${parts.find((piece) => piece.type === type)?.value ?? ''}"`;
    });
  }
}

/** Returns the language that a format names, as in `[$-407]` or `[$-de-DE]`. */
function languageOf(format: string): string | undefined {
  const [, name = ''] = /\[\$[^\]-]*-([^\],]+)/.exec(format) ?? [];
  if (/^[a-z]{2,3}(-|$)/i.test(name) && !/^[\da-f]+$/i.test(name)) return name;
  return LANGUAGES.get(Number.parseInt(name, 16) & 0x3ff);
}
