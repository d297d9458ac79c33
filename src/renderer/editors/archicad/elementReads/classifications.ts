import {
  type ClassificationItem,
  classificationItemsIn,
  onlyClassificationIn,
} from '../../../../shared/cad/archicad/answers/classifications';
import { recordsInPlace } from '../../../../shared/read';
import { elementRefs, readArchicad } from '../archicadReads';
import type { FieldOption } from '../editorTypes';
import { batches } from './answers';

/** As wide as a letter, which lists don't fold. */
const LEVEL_INDENT = '\u2003';

/** All items of a system, each before those under it; null when Archicad did not answer. */
export async function readClassificationItems(
  src: string,
  system: string,
): Promise<readonly ClassificationItem[] | null> {
  const classificationSystemId = { guid: system };
  const response = await readArchicad(src, 'GetAllClassificationsInSystem', { classificationSystemId }, true);
  return response && classificationItemsIn(response);
}

export const UNCLASSIFIED: FieldOption = { value: '', label: 'Unclassified' };

/** The same to choose from, each level indented, after the choice for none. */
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

/** Of many elements their items in one system, by their GUIDs; null when Archicad did not tell all of them. */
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
