import { readTyped } from '../../../kit/text/typedNumber';

export type FieldUnit = 'mm' | 'deg' | 'num' | 'pen';

interface Unit {
  readonly toText: (value: number) => string;
  /** Returns the value for a typed text, or null if the text was refused. */
  readonly read: (typed: string) => number | null;
}

/** Returns a number without an exponent and without a negative zero. */
function numberText(value: number): string {
  const text = String(value === 0 ? 0 : value);
  return text.includes('e') ? value.toFixed(20).replace(/\.?0+$/, '') : text;
}

const rounded = (value: number, steps: number) => numberText(Math.round(value * steps) / steps);

const takeNumber = (typed: string) => readTyped('number', typed);

/** Conversions between the numbers of the model and their text in fields. */
export const infoUnits: Readonly<Record<FieldUnit, Unit>> = {
  mm: { toText: (metres) => rounded(metres * 1000, 10), read: (typed) => readTyped('length', typed) },
  deg: {
    toText: (angle) => rounded((angle * 180) / Math.PI, 100),
    read(typed) {
      const degrees = readTyped('angle', typed);
      return degrees === null ? null : (degrees * Math.PI) / 180;
    },
  },
  num: { toText: (value) => rounded(value, 1e6), read: takeNumber },
  pen: { toText: numberText, read: takeNumber },
};
