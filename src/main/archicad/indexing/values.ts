import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { filledOr } from '../../../shared/read';
import type { IndexPropKey } from '../../modelIndex/batch';

/** A value in an index: its number in SI units, and the text that Archicad shows. */
export interface ValueCell {
  readonly num: number | null;
  readonly text: string | null;
}

/** A value and its key in the index. */
export interface KeyedValue {
  readonly key: IndexPropKey;
  readonly cell: ValueCell;
}

/** Converts a name such as "netWallArea" to "Net wall area". */
export function humanizeKey(key: string): string {
  const words = key
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replaceAll('_', ' ')
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** Returns the id of an item in the catalogue, such as "mat:" followed by the GUID of a building material. */
export function catalogueId(prefix: string, reference: unknown): string | null {
  const guid = namedGuidOf(reference);
  return guid === null ? null : `${prefix}:${guid}`;
}

/** Returns null unless the text contains only a number. */
export function plainNumber(text: string): number | null {
  return /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : null;
}

/** Joins the parts of a name, such as the code and name of a classification. */
export const joinedName = (...parts: readonly unknown[]): string | null =>
  parts.flatMap((part) => filledOr(part, null)?.trim() || []).join(' ') || null;
