import { toast } from 'sonner';

const PLAIN = /^(?:\d+[.,]?\d*|[.,]\d+)(?:e[-+]?\d+)?$/;
/** No group of three follows a lone zero: 0,125 is an eighth. */
const COMMA_GROUPS = /^(?!0)\d{1,3}(?:,\d{3})+(?:\.\d*)?$/;
const SPACE_GROUPS = /^\d{1,3}(?: \d{3})+(?:[.,]\d*)?$/;
/** 3/4, 1 3/4 or 1-3/4. */
const FRACTION = /^(?:(\d+)[ -])?(\d+)\/([1-9]\d*)$/;

function unsignedIn(text: string): number | null {
  const [, whole = '0', over, under] = FRACTION.exec(text) ?? [];
  if (over !== undefined) return Number(whole) + Number(over) / Number(under);
  if (COMMA_GROUPS.test(text)) return Number(text.replaceAll(',', ''));
  const plain = SPACE_GROUPS.test(text) ? text.replaceAll(' ', '') : text;
  return PLAIN.test(plain) ? Number(plain.replace(',', '.')) : null;
}

const tidied = (typed: string) => typed.trim().toLowerCase().replace(/\s+/g, ' ');

/** Reads what follows the sign. */
function signed(text: string, read: (unsigned: string) => number | null): number | null {
  const [, sign, unsigned = ''] = /^([-+]?) ?(.*)$/.exec(text) ?? [];
  const value = read(unsigned);
  return value !== null && sign === '-' ? -value : value;
}

/** Reads "1,234.5", "1 234,5", "1234.5" and "1 3/4". Returns null for anything else. */
export const numberIn = (typed: string): number | null => signed(tidied(typed), unsignedIn);

/** Metres, angles and percentages are never grouped: "1,250 m" is one and a quarter. */
const ungrouped = (text: string) => text.replace(/^([^,.]*),([^,.]*)$/, '$1.$2');

/** Feet, inches or both; a dash may only stand between them. */
const IMPERIAL = /^(?:([^'"a-z]+)(?:'|ft))?(?: ?-? ?([^'"a-z]+)(?:"|in))?$/;
const METRIC = /^(.*?) ?(mm|cm|m)?$/;
const IN_A_METRE = { mm: 1000, cm: 100, m: 1 } as const;

function unsignedLengthIn(text: string): number | null {
  const [isImperial, feet = '0', inches = '0'] = (text !== '' && IMPERIAL.exec(text)) || [];
  if (isImperial) {
    const wholeFeet = unsignedIn(feet.trim());
    const restInches = unsignedIn(inches.trim());
    return wholeFeet === null || restInches === null ? null : wholeFeet * 0.3048 + restInches * 0.0254;
  }
  const [, amount = '', unit = 'mm'] = METRIC.exec(text) ?? [];
  const number = unsignedIn(unit === 'm' ? ungrouped(amount) : amount);
  // The pattern lets no other unit through.
  return number === null ? null : number / IN_A_METRE[unit as keyof typeof IN_A_METRE];
}

/** Returns metres for texts such as 3000, 3,000 mm, 3.5m, 350cm, 11'6" and 5'-3 1/2"; null for anything else. */
export const lengthIn = (typed: string): number | null => signed(tidied(typed), unsignedLengthIn);

const withUnit =
  (unit: RegExp) =>
  (typed: string): number | null =>
    numberIn(ungrouped(tidied(typed).replace(unit, '')));

/** What can be typed, how it is read, and how a refusal calls it. */
const KINDS = {
  /** In metres. */
  length: { read: lengthIn, name: `a length (3000, 3.5m, 350cm or 11'6")` },
  /** In degrees. */
  angle: { read: withUnit(/ ?(?:°|deg)$/), name: 'an angle in degrees (90, -22.5 or 7 1/2)' },
  /** In per cent. */
  share: { read: withUnit(/ ?%$/), name: 'a percentage (75 or 12.5 %)' },
  number: { read: numberIn, name: 'a number' },
} as const;

export type TypedKind = keyof typeof KINDS;

export const valueIn = (kind: TypedKind, typed: string): number | null => KINDS[kind].read(typed);

/** Says why a typed text was not taken. */
export function explainInvalidInput(kind: TypedKind, typed: string): void {
  // One message is enough, however often the same text is tried.
  toast.message(`"${typed}" is not ${KINDS[kind].name}`, { id: 'typed' });
}

/** Returns the typed value. Returns null for an empty text, and for any other that it has refused with a message. */
export function takeTyped(kind: TypedKind, typed: string): number | null {
  const value = valueIn(kind, typed);
  if (value === null && typed.trim() !== '') explainInvalidInput(kind, typed);
  return value;
}
