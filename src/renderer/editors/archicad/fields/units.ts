import { lengthIn } from '../../../kit/typedNumber';

export type FieldUnit = 'mm' | 'deg' | 'num' | 'pen';

interface Unit {
  readonly toText: (value: number) => string;
  /** What is stored for what somebody types; null when that is no such value. */
  readonly read: (typed: string) => number | null;
}

/** Never with an exponent, and without a negative zero. */
function numberText(value: number): string {
  const text = String(value === 0 ? 0 : value);
  return text.includes('e') ? value.toFixed(20).replace(/\.?0+$/, '') : text;
}

const rounded = (value: number, steps: number) => numberText(Math.round(value * steps) / steps);

/** How numbers of the model are shown and typed. */
export const infoUnits: Readonly<Record<FieldUnit, Unit>> = {
  mm: { toText: (metres) => rounded(metres * 1000, 10), read: lengthIn },
  deg: {
    toText: (angle) => rounded((angle * 180) / Math.PI, 100),
    read(typed) {
      const degrees = decimalIn(typed);
      return degrees === null ? null : (degrees * Math.PI) / 180;
    },
  },
  num: { toText: (value) => rounded(value, 1e6), read: decimalIn },
  pen: { toText: numberText, read: decimalIn },
};

/** What somebody has typed, with a comma or a point; null when that is no number. */
export function decimalIn(text: string): number | null {
  const plain = text.trim().replace(',', '.');
  // `Number` also reads "0x10" and "Infinity".
  return /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(plain) && Number.isFinite(Number(plain))
    ? Number(plain)
    : null;
}
