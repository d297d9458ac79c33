export type GdlValue = number | string | readonly GdlValue[];

/** Maximum length of an array. A larger index is a mistake in the script, and must not use up the memory. */
const MAX_ARRAY_LENGTH = 65_536;

/** Converts a parameter of a library part to a value for its scripts. */
export function gdlValueOf(value: unknown): GdlValue {
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (typeof value === 'number' || typeof value === 'string') return value;
  return Array.isArray(value) ? value.map(gdlValueOf) : 0;
}

export function isTrue(value: GdlValue): boolean {
  return typeof value === 'number' ? Math.abs(value) > 1e-9 : value.length > 0;
}

export function numberIn(value: GdlValue): number {
  if (typeof value === 'number') return value;
  const number = typeof value === 'string' ? Number(value) : 0;
  return Number.isFinite(number) ? number : 0;
}

export const textIn = (value: GdlValue): string => (typeof value === 'object' ? '' : String(value));

/** Returns an element of an array, whose indexes begin with 1. */
export function elementAt(value: GdlValue, index: GdlValue): GdlValue {
  return typeof value === 'object' ? (value[Math.round(numberIn(index)) - 1] ?? 0) : 0;
}

export function withElement(value: GdlValue | undefined, index: GdlValue, element: GdlValue): GdlValue {
  const before = typeof value === 'object' ? value : [];
  const offset = Math.round(numberIn(index)) - 1;
  if (!(offset >= 0 && offset < MAX_ARRAY_LENGTH)) return before;
  const length = Math.max(before.length, offset + 1);
  return Array.from({ length }, (_, at) => (at === offset ? element : (before[at] ?? 0)));
}
