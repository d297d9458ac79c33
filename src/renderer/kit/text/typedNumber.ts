import { toast } from 'sonner';
import { narrowText } from './text';

const PLAIN = /^(?:\d+[.,]?\d*|[.,]\d+)(?:e[-+]?\d+)?$/;
/** Matches commas between groups of three digits. A group can't follow a lone zero: 0,125 is one eighth. */
const COMMA_GROUPS = /^(?!0)\d{1,3}(?:,\d{3})+(?:\.\d*)?$/;
const POINT_GROUPS = /^(?!0)\d{1,3}(?:\.\d{3})+(?:,\d*)?$/;
const SPACE_GROUPS = /^\d{1,3}(?: \d{3})+(?:[.,]\d*)?$/;
/** Matches 3/4, 1 3/4 and 1-3/4. */
const FRACTION = /^(?:(\d+)[ -])?(\d+)\/([1-9]\d*)$/;

function unsignedIn(text: string): number | null {
  const [, whole = '0', over, under] = FRACTION.exec(text) ?? [];
  if (over !== undefined) return Number(whole) + Number(over) / Number(under);
  if (COMMA_GROUPS.test(text)) return Number(text.replaceAll(',', ''));
  const plain = SPACE_GROUPS.test(text) ? text.replaceAll(' ', '') : text;
  return PLAIN.test(plain) ? Number(plain.replace(',', '.')) : null;
}

const tidied = (typed: string) => narrowText(typed).trim().toLowerCase().replace(/\s+/g, ' ');

/** Reads an optional sign, and passes the rest to `read`. */
function signed(text: string, read: (unsigned: string) => number | null): number | null {
  const [, sign, unsigned = ''] = /^([-+]?) ?(.*)$/.exec(text) ?? [];
  const value = read(unsigned);
  return value !== null && sign === '-' ? -value : value;
}

/**
 * Turns a single comma into a decimal point. Metres, angles and percentages have no groups of digits: "1,250
 * m" is one and a quarter.
 */
const ungrouped = (text: string) => text.replace(/^([^,.]*),([^,.]*)$/, '$1.$2');

const hasDecimalComma = () => (1.5).toLocaleString().includes(',');

/**
 * Reads "1,234.5", "1 234,5", "1234.5" and "1 3/4". Returns null for anything else. "1,234" is a bit more than
 * one where the system writes a decimal comma, and more than a thousand elsewhere.
 */
export const numberIn = (typed: string): number | null =>
  signed(tidied(typed), (text) => unsignedIn(hasDecimalComma() ? ungrouped(text) : text));

/** Matches feet, inches or both. A dash is only allowed between them. */
const IMPERIAL = /^(?:([^'"a-z]+)(?:'|ft))?(?: ?-? ?([^'"a-z]+)(?:"|in))?$/;
const METRIC = /^(.*?) ?(mm|cm|m)?$/;

/** Nobody types thousandths of a millimetre, so "2.800" is 2800 as Germans write it. */
function withoutGroups(millimetres: string): string {
  if (POINT_GROUPS.test(millimetres)) return millimetres.replaceAll('.', '');
  return COMMA_GROUPS.test(millimetres) ? millimetres.replaceAll(',', '') : millimetres;
}

/**
 * Matches numbers that were probably meant in metres, such as 2,75 and 12.50. In millimetres, they would make a
 * wall of 3 mm. Only larger lengths such as 57.5 have a decimal in millimetres.
 */
const NEEDS_UNIT = /^\d?[.,]\d|[.,]\d\d|\//;

function unsignedLengthIn(text: string): number | null {
  const [isImperial, feet = '0', inches = '0'] = (text !== '' && IMPERIAL.exec(text)) || [];
  if (isImperial) {
    const wholeFeet = unsignedIn(feet.trim());
    const restInches = unsignedIn(inches.trim());
    return wholeFeet === null || restInches === null ? null : wholeFeet * 0.3048 + restInches * 0.0254;
  }
  const [, amount = '', unit] = METRIC.exec(text) ?? [];
  if (unit === 'm') return unsignedIn(ungrouped(amount));
  const plain = unit === 'cm' ? amount : withoutGroups(amount);
  const number = unsignedIn(plain);
  if (number === null || (!unit && number !== 0 && NEEDS_UNIT.test(plain))) return null;
  return number / (unit === 'cm' ? 100 : 1000);
}

/**
 * Reads texts such as 3000, 3,000 mm, 3.5m, 350cm, 11'6" and 5'-3 1/2", and returns the length in metres.
 * Returns null for anything else, and for numbers such as 2.75, which need a unit.
 */
export const lengthIn = (typed: string): number | null => signed(tidied(typed), unsignedLengthIn);

const withUnit =
  (unit: RegExp) =>
  (typed: string): number | null =>
    numberIn(ungrouped(tidied(typed).replace(unit, '')));

/** How each kind of value is read, and what the message about invalid input calls it. */
const KINDS = {
  /** Value in metres. */
  length: { read: lengthIn, name: `a length (3000, 3.5m, 350cm or 11'6")` },
  /** Value in degrees. */
  angle: { read: withUnit(/ ?(?:°|deg)$/), name: 'an angle in degrees (90, -22.5 or 7 1/2)' },
  /** Value in percent. */
  share: { read: withUnit(/ ?%$/), name: 'a percentage (75 or 12.5 %)' },
  number: { read: numberIn, name: 'a number' },
} as const;

export type TypedKind = keyof typeof KINDS;

export const valueIn = (kind: TypedKind, typed: string): number | null => KINDS[kind].read(typed);

/** Returns a message if the text is a length that only lacks its unit, otherwise null. */
export function missingUnitMessage(typed: string): string | null {
  const metres = lengthIn(typed) === null ? lengthIn(`${typed}m`) : null;
  return metres === null ? null : `Lengths are in mm: type ${metres}m for metres, or ${metres}mm`;
}

/** Shows a message that says which input is valid. */
export function explainInvalidInput(kind: TypedKind, typed: string): void {
  const missingUnit = kind === 'length' ? missingUnitMessage(typed) : null;
  // The id keeps the message from appearing twice when the same text is entered again.
  toast.message(missingUnit ?? `"${typed}" is not ${KINDS[kind].name}`, { id: 'typed' });
}

/** Returns the typed value, or null. An invalid text is reported to the user, but an empty one isn't. */
export function readTyped(kind: TypedKind, typed: string): number | null {
  const value = valueIn(kind, typed);
  if (value === null && typed.trim() !== '') explainInvalidInput(kind, typed);
  return value;
}

/** Returns the length in whole millimetres, without the unit. */
export function formatMillimetres(metres: number): string {
  return String(Math.round(metres * 1000));
}

/** Returns a length as "2750 mm" or "2.75 m". */
export const lengthText = (metres: number, unit: 'mm' | 'm' = 'mm'): string =>
  unit === 'mm' ? `${formatMillimetres(metres)} mm` : `${metres.toFixed(2)} m`;

/** Returns an area as "12.40 m²". */
export const areaText = (squareMetres: number): string => `${squareMetres.toFixed(2)} m²`;
