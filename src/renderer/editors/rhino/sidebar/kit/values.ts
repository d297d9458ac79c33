import type { RhinoColor } from '../../../../../shared/cad/rhino/document';

/** Returns a stored value, or the fallback if it is missing or invalid. */
export function readStoredJson(key: string, fallback: unknown): unknown {
  try {
    const text = localStorage.getItem(key);
    return text === null ? fallback : JSON.parse(text);
  } catch {
    return fallback;
  }
}

export function writeStoredJson(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // Without storage, the setting lasts until the page is closed.
  }
}

export const rgbToHex = (color: RhinoColor): string =>
  `#${color.map((part) => part.toString(16).padStart(2, '0')).join('')}`;

export const hexToRgb = (hex: string): RhinoColor => [
  Number.parseInt(hex.slice(1, 3), 16),
  Number.parseInt(hex.slice(3, 5), 16),
  Number.parseInt(hex.slice(5, 7), 16),
];

/** Returns the value that all items share, or null if they differ. */
export function commonValue<Item, Value>(items: readonly Item[], get: (item: Item) => Value): Value | null {
  const [first, ...others] = items.map(get);
  if (first === undefined) return null;
  const text = JSON.stringify(first);
  return others.every((value) => JSON.stringify(value) === text) ? first : null;
}

export function toggledIn<Item>(set: ReadonlySet<Item>, item: Item): ReadonlySet<Item> {
  const next = new Set(set);
  if (!next.delete(item)) next.add(item);
  return next;
}

/** Widths in millimetres. */
export const RHINO_PRINT_WIDTHS = [0.13, 0.18, 0.25, 0.35, 0.5, 0.7, 1, 1.4, 2] as const;

/** Linetypes that Rhino can add to a document if they are missing. */
const RHINO_STANDARD_LINETYPES = ['Border', 'Center', 'DashDot', 'Dashed', 'Dots', 'Hidden'] as const;

export interface LinetypeChoice {
  readonly value: string;
  readonly label: string;
}

/** Returns the linetypes of the document by index, followed by missing standard linetypes by name. */
export function linetypeChoices(
  linetypes: readonly { readonly index: number; readonly name: string }[],
): readonly LinetypeChoice[] {
  const names = new Set(linetypes.map(({ name }) => name));
  return [
    { value: '-1', label: 'Continuous' },
    ...linetypes
      .filter(({ index }) => index >= 0)
      .map(({ index, name }) => ({ value: `${index}`, label: name })),
    ...RHINO_STANDARD_LINETYPES.filter((name) => !names.has(name)).map((name) => ({
      value: name,
      label: name,
    })),
  ];
}

export const linetypeChange = (value: string): { linetype: number } | { linetype_name: string } =>
  /^-?\d+$/.test(value) ? { linetype: Number(value) } : { linetype_name: value };
