import { isRecord } from '../../../../shared/isRecord';
import { elementRefs, readArchicad, recordsOf } from '../archicadReads';
import { guidValue } from '../fields/values';
import { batches, textOf } from './answers';

type Fields = Readonly<Record<string, unknown>>;

export interface CustomProperty {
  readonly guid: string;
  readonly name: string;
  readonly group: string;
  readonly editable: boolean;
  /** Null where people can write what they like. */
  readonly choices: readonly string[] | null;
}

/** In an answer of "GetAllProperties". */
export function customPropertiesIn(answer: Fields | null): readonly CustomProperty[] {
  return recordsOf(answer, 'properties').flatMap((entry): CustomProperty[] => {
    const guid = guidValue(entry?.propertyId);
    if (!entry || guid === undefined) return [];
    return [
      {
        guid,
        name: textOf(entry.propertyName),
        group: textOf(entry.propertyGroupName),
        editable: entry.propertyIsEditable !== false && entry.isExpressionBased !== true,
        choices: choicesOf(entry),
      },
    ];
  });
}

function choicesOf(property: Fields): readonly string[] | null {
  const values = recordsOf(property, 'possibleEnumValues');
  if (values.length === 0) return null;
  return values.flatMap((entry) => {
    const value = isRecord(entry?.enumValue) ? entry.enumValue : entry;
    return textOf(value?.displayValue) || textOf(value?.nonLocalizedValue) || [];
  });
}

/** Of an entry of "GetPropertyValuesOfElements"; undefined where the element has none, or can't have one. */
export function propertyValueIn(value: Fields | undefined): string | undefined {
  if (!value || value.error || value.isAvailable === false || !isRecord(value.propertyValue))
    return undefined;
  return textOf(value.propertyValue.value);
}

export const readPropertyValues = (src: string, ids: readonly string[], properties: readonly string[]) =>
  readArchicad(src, 'GetPropertyValuesOfElements', {
    elements: elementRefs(ids),
    properties: properties.map((guid) => ({ propertyId: { guid } })),
    includeAvailability: true,
  });

/** One property of many elements, by their GUIDs; null when Archicad did not tell all of them. */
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
    const entries = recordsOf(answer, 'propertyValuesForElements');
    for (const [at, id] of batch.entries()) {
      const entry = entries[at];
      const value =
        entry && !entry.error ? propertyValueIn(recordsOf(entry, 'propertyValues')[0]) : undefined;
      if (value !== undefined) values.set(id, value);
    }
  }
  return values;
}
