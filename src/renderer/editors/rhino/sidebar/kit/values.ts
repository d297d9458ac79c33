import type { RhinoColor } from '../../../../../shared/cad/rhino/document';

/** The fallback stands in for what is missing or can't be read. */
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
    // What was chosen then lasts as long as the page.
  }
}

export const rgbToHex = (color: RhinoColor): string =>
  `#${color.map((part) => part.toString(16).padStart(2, '0')).join('')}`;

export const hexToRgb = (hex: string): RhinoColor => [
  Number.parseInt(hex.slice(1, 3), 16),
  Number.parseInt(hex.slice(3, 5), 16),
  Number.parseInt(hex.slice(5, 7), 16),
];

/** What all items have in common; null where they differ. */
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

/** In millimetres. */
export const RHINO_PRINT_WIDTHS = [0.13, 0.18, 0.25, 0.35, 0.5, 0.7, 1, 1.4, 2] as const;

/** Rhino can make these anew in documents that lack them. */
const RHINO_STANDARD_LINETYPES = ['Border', 'Center', 'DashDot', 'Dashed', 'Dots', 'Hidden'] as const;

export interface LinetypeChoice {
  readonly value: string;
  readonly label: string;
}

/** Those of the document by their index, then the standard ones that it lacks, by their name. */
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
