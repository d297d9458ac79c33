import { type CellObject, SSF } from '@e965/xlsx';

/** The formats of a sheet that leave the order of day, month and year to the system. */
const SYSTEM_DATE = 'm/d/yy';
const SYSTEM_DATE_TIME = 'm/d/yy h:mm';
const LONG_DATE = '[$-F800]';
const TIME = '[$-F400]';

/** Texts, signs and conditions of a format, names of months and days, and dots that begin no part of a second. */
const FORMAT_PARTS = /"[^"]*"|\\.|\[[^\]]*\]|m{3,5}|d{3,4}|\.(?!0)/gi;

/** The languages that formats name by number, by the lower ten bits of it. */
const LANGUAGES = new Map(
  '04zh 05cs 06da 07de 08el 09en 0aes 0bfi 0cfr 0ehu 10it 11ja 12ko 13nl 14nb 15pl 16pt 18ro 19ru 1ahr 1bsk 1dsv 1ftr 22uk 24sl'
    .split(' ')
    .map((entry) => [Number.parseInt(entry.slice(0, 2), 16), entry.slice(2)] as const),
);

/** The dates of a workbook as its formats want them and, where those leave it open, as the user writes them. */
export class DateTexts {
  /** Day, month and year in the user's order, as a format of a sheet. */
  readonly shortDate: string;
  readonly #writers = new Map<string, Intl.DateTimeFormat>();

  constructor(
    private readonly language: string,
    /** Whether the workbook counts its days from 1904. */
    private readonly is1904 = false,
  ) {
    const parts = new Intl.DateTimeFormat(language, {
      calendar: 'gregory',
      numberingSystem: 'latn',
      timeZone: 'UTC',
    }).formatToParts(Date.UTC(2033, 0, 4));
    this.shortDate = parts
      .map(({ type, value }) => {
        if (type === 'year') return 'yyyy';
        if (type === 'month' || type === 'day') return type.charAt(0).repeat(value.length);
        return `"${value}"`;
      })
      .join('');
  }

  /** Null for whatever reads the same everywhere. */
  textOf({ t, v, z }: CellObject): string | null {
    if (t !== 'n' || typeof v !== 'number' || typeof z !== 'string' || !SSF.is_date(z)) return null;
    try {
      return String(SSF.format(this.#formatFor(z, v), v, { date1904: this.is1904 }));
    } catch {
      // No date of the calendar, or a format that the library doesn't know.
      return null;
    }
  }

  /** Making one takes longer than writing many dates with it. */
  #writer(how: Intl.DateTimeFormatOptions, language: string): Intl.DateTimeFormat {
    const key = JSON.stringify([how, language]);
    const writer = this.#writers.get(key) ?? new Intl.DateTimeFormat(language, { ...how, timeZone: 'UTC' });
    this.#writers.set(key, writer);
    return writer;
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
    return format.replaceAll(FORMAT_PARTS, (part) => {
      // The library would take it for a part of a second, and give up.
      if (part === '.') return '"."';
      const kind = part.charAt(0).toLowerCase();
      if (kind !== 'm' && kind !== 'd') return part;
      const type = kind === 'm' ? 'month' : 'weekday';
      const length = ({ 3: 'short', 5: 'narrow' } as const)[part.length] ?? 'long';
      // Beside a day, some languages write the month differently.
      const parts = write({ day: 'numeric', month: 'long', [type]: length }, language);
      return `"${parts.find((one) => one.type === type)?.value ?? ''}"`;
    });
  }
}

/** Written as `[$-407]` or `[$-de-DE]`. */
function languageOf(format: string): string | undefined {
  const [, name = ''] = /\[\$[^\]-]*-([^\],]+)/.exec(format) ?? [];
  if (/^[a-z]{2,3}(-|$)/i.test(name) && !/^[\da-f]+$/i.test(name)) return name;
  return LANGUAGES.get(Number.parseInt(name, 16) & 0x3ff);
}
