import { recordsOf } from '../../cad/values';
import { guidOf } from '../values';

const GUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;

export interface ElementReference {
  readonly guid: string;
  /** The element in whose place it came. */
  readonly old: string | null;
}

/** Of a GUID or a reference to an element; null when it is neither. */
export function upperGuid(value: unknown): string | null {
  const guid = typeof value === 'string' ? value : guidOf(value);
  return guid !== null && GUID.test(guid) ? guid.toUpperCase() : null;
}

/** What is no reference is left out. */
export function referencesOf(list: unknown): readonly ElementReference[] {
  return recordsOf(list).flatMap((entry) => {
    const guid = upperGuid(entry);
    return guid === null ? [] : [{ guid, old: upperGuid(entry.oldElementId) }];
  });
}

export function guidsOf(list: unknown): readonly string[] {
  return referencesOf(list).map(({ guid }) => guid);
}
