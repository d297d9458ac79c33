import { guidOf } from '../../../shared/cad/archicad/guids';
import { recordsOf } from '../../../shared/read';

export interface ElementReference {
  readonly guid: string;
  /** GUID of the element that this one has replaced. */
  readonly old: string | null;
}

/**
 * Returns the GUID of an element, given as text or as a reference, or null if it is neither. Also accepts
 * data from outside, such as notifications and lines that scripts have written.
 */
export function elementGuid(value: unknown): string | null {
  // Checked twice, because a reference from outside may contain any text.
  return guidOf(guidOf(value));
}

/** Skips entries that aren't references. */
export function referencesOf(list: unknown): readonly ElementReference[] {
  return recordsOf(list).flatMap((entry) => {
    const guid = elementGuid(entry);
    return guid === null ? [] : [{ guid, old: elementGuid(entry.oldElementId) }];
  });
}

export function guidsOf(list: unknown): readonly string[] {
  return referencesOf(list).map(({ guid }) => guid);
}
