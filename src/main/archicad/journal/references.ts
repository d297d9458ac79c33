import { guidOf } from '../../../shared/cad/archicad/guids';
import { recordsOf } from '../../../shared/read';

export interface ElementReference {
  readonly guid: string;
  /** The element in whose place it came. */
  readonly old: string | null;
}

/**
 * Of a GUID or a reference to an element; null when it is neither. Also for what comes from elsewhere than Archicad's
 * answers: its notifications, and the lines that scripts write.
 */
export function elementGuid(value: unknown): string | null {
  // Checked once more: a reference from elsewhere may hold any text.
  return guidOf(guidOf(value));
}

/** What is no reference is left out. */
export function referencesOf(list: unknown): readonly ElementReference[] {
  return recordsOf(list).flatMap((entry) => {
    const guid = elementGuid(entry);
    return guid === null ? [] : [{ guid, old: elementGuid(entry.oldElementId) }];
  });
}

export function guidsOf(list: unknown): readonly string[] {
  return referencesOf(list).map(({ guid }) => guid);
}
