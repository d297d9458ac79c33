import { isRecord } from '../../../../shared/isRecord';
import { recordsInPlace, textOr } from '../../../../shared/read';
import { batches, elementRefs, readArchicad } from '../archicadReads';

type Fields = Readonly<Record<string, unknown>>;

/** Reads an entry of "GetPropertyValuesOfElements". Returns undefined if the element has no such property. */
export function propertyValueIn(value: Fields | undefined): string | undefined {
  if (!value || value.error || value.isAvailable === false || !isRecord(value.propertyValue))
    return undefined;
  return textOr(value.propertyValue.value, '');
}

export const readPropertyValues = (src: string, ids: readonly string[], properties: readonly string[]) =>
  readArchicad(src, 'GetPropertyValuesOfElements', {
    elements: elementRefs(ids),
    properties: properties.map((guid) => ({ propertyId: { guid } })),
    includeAvailability: true,
  });

/** Returns one property of many elements, keyed by GUID, or null if a response is missing. */
export async function loadPropertyValues(
  src: string,
  ids: readonly string[],
  property: string,
  stop?: AbortSignal,
): Promise<ReadonlyMap<string, string> | null> {
  const values = new Map<string, string>();
  for (const batch of batches(ids)) {
    const answer = await readPropertyValues(src, batch, [property]);
    if (!answer || stop?.aborted) return null;
    const entries = recordsInPlace(answer?.propertyValuesForElements);
    for (const [at, id] of batch.entries()) {
      const entry = entries[at];
      const value =
        entry && !entry.error ? propertyValueIn(recordsInPlace(entry?.propertyValues)[0]) : undefined;
      if (value !== undefined) values.set(id, value);
    }
  }
  return values;
}
