import {
  type ClassificationItem,
  classificationItemsIn,
  onlyClassificationIn,
} from '../../../../shared/cad/archicad/answers/classifications';
import { recordsInPlace } from '../../../../shared/read';
import { batches, elementRefs, readArchicad } from '../archicadReads';
import type { FieldOption } from '../editorTypes';

/** Em space, which lists don't collapse. */
const LEVEL_INDENT = '\u2003';

/**
 * Returns all items of a system, with parents before their children, or null if Archicad does not respond.
 */
export async function readClassificationItems(
  src: string,
  system: string,
): Promise<readonly ClassificationItem[] | null> {
  const classificationSystemId = { guid: system };
  const response = await readArchicad(src, 'GetAllClassificationsInSystem', { classificationSystemId }, true);
  return response && classificationItemsIn(response);
}

export const UNCLASSIFIED: FieldOption = { value: '', label: 'Unclassified' };

/**
 * Returns the items of a system as choices. Each level is indented, and the first choice is for unclassified
 * elements.
 */
export async function readClassificationTree(
  src: string,
  system: string,
): Promise<readonly FieldOption[] | null> {
  const items = await readClassificationItems(src, system);
  const options = items?.map(({ guid, code, name, depth }) => ({
    value: guid,
    label: LEVEL_INDENT.repeat(depth) + `${code} ${name}`.trim(),
  }));
  return options ? [UNCLASSIFIED, ...options] : null;
}

export const readClassifications = (src: string, ids: readonly string[], systems: readonly string[]) =>
  readArchicad(src, 'GetClassificationsOfElements', {
    elements: elementRefs(ids),
    classificationSystemIds: systems.map((guid) => ({ classificationSystemId: { guid } })),
  });

/**
 * Returns the items of elements in one system, keyed by the element's GUID, or null if a response is missing.
 */
export async function readElementClassifications(
  src: string,
  ids: readonly string[],
  system: string,
  stop?: AbortSignal,
): Promise<ReadonlyMap<string, string> | null> {
  const items = new Map<string, string>();
  for (const batch of batches(ids)) {
    const answer = await readClassifications(src, batch, [system]);
    if (!answer || stop?.aborted) return null;
    const entries = recordsInPlace(answer?.elementClassifications);
    for (const [at, id] of batch.entries()) {
      const entry = entries[at];
      const classification = entry && !entry.error ? onlyClassificationIn(entry) : null;
      if (classification) items.set(id, classification.item ?? '');
    }
  }
  return items;
}
