import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { filledOr } from '../../../shared/read';
import type { IndexPropKey } from '../../models/modelIndex/batch';

/** A value as an index keeps it: its number in SI units, and what Archicad shows. */
export interface ValueCell {
  readonly num: number | null;
  readonly text: string | null;
}

/** A value with the key that it is kept under. */
export interface KeyedValue {
  readonly key: IndexPropKey;
  readonly cell: ValueCell;
}

/** "netWallArea" as "Net wall area". */
export function humanizeKey(key: string): string {
  const words = key
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replaceAll('_', ' ')
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** The id of something that stands in a catalogue, such as "mat:" and the GUID of a building material. */
export function catalogueId(prefix: string, reference: unknown): string | null {
  const guid = namedGuidOf(reference);
  return guid === null ? null : `${prefix}:${guid}`;
}

/** A number that is written out, with nothing else. */
export function plainNumber(text: string): number | null {
  return /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : null;
}

/** Such as a classification's code and name. */
export const joinedName = (...parts: readonly unknown[]): string | null =>
  parts.flatMap((part) => filledOr(part, null)?.trim() || []).join(' ') || null;
