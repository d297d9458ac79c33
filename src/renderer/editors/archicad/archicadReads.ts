import { useEffect, useState } from 'react';
import { guidOf } from '../../../shared/cad/archicad/guids';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, filledText, recordsInPlace, recordsOf, textOr } from '../../../shared/read';

type Fields = Readonly<Record<string, unknown>>;

/** Maximum number of selected elements whose settings are read. The settings of the others stay unknown. */
export const MAX_READ_ELEMENTS = 200;

/** Calls a command of Archicad. Returns null if the call fails for any reason. */
export async function readArchicad(
  path: string,
  command: string,
  parameters: Fields = {},
  official = false,
): Promise<Fields | null> {
  try {
    const answer = await dolva.archicad.call({ path, command, parameters, official });
    return answer.ok && isRecord(answer.result) ? answer.result : null;
  } catch {
    return null;
  }
}

export const elementRefs = (guids: readonly string[]) => guids.map((guid) => ({ elementId: { guid } }));

async function readElements<Value>(
  path: string,
  ids: readonly string[],
  { command, list, pick }: ElementRead<Value>,
): Promise<ReadonlyMap<string, Value> | null> {
  if (ids.length === 0) return new Map();
  const answer = await readArchicad(path, command, { elements: elementRefs(ids) });
  if (!answer) return null;
  const entries = recordsInPlace(answer?.[list]);
  return new Map(
    ids.flatMap((id, at) => {
      const entry = entries[at];
      const value = entry && pick(entry);
      return value === undefined ? [] : [[id, value]];
    }),
  );
}

/** A command that returns a list with one entry per element, in the order of the request. */
export interface ElementRead<Value> {
  readonly command: string;
  readonly list: string;
  /** Returns undefined for an entry without a usable value. */
  readonly pick: (entry: Fields) => Value | undefined;
}

/**
 * Reads data of the given elements, and reads it again when `refreshKey` changes. The last values stay while
 * Archicad does not respond. `read` must be the same object on every render.
 */
function useElementRead<Value>(
  path: string,
  ids: readonly string[],
  refreshKey: unknown,
  read: ElementRead<Value>,
): ReadonlyMap<string, Value> {
  const [values, setValues] = useState<ReadonlyMap<string, Value>>(new Map());
  const key = ids.slice(0, MAX_READ_ELEMENTS).join();

  // biome-ignore lint/correctness/useExhaustiveDependencies: `refreshKey` only triggers another read.
  useEffect(() => {
    let isCurrent = true;
    void readElements(path, key === '' ? [] : key.split(','), read).then((found) => {
      if (isCurrent && found) setValues(found);
    });
    return () => {
      isCurrent = false;
    };
  }, [path, key, refreshKey, read]);
  return ids.length === 0 && values.size > 0 ? new Map() : values;
}

const DETAILS: ElementRead<Fields> = {
  command: 'GetDetailsOfElements',
  list: 'detailsOfElements',
  pick: ({ error, details }) => (error ? undefined : isRecord(details) ? details : {}),
};

const DIMENSIONS: ElementRead<Fields> = {
  command: 'GetDimensionData',
  list: 'dimensionsData',
  pick: ({ error, settings, dimensionLinePosition, direction }) =>
    error
      ? undefined
      : { ...(isRecord(settings) && settings), referencePoint: dimensionLinePosition, direction },
};

/**
 * Returns the settings of elements. Dimensions are read with another command, so their ids must also be in
 * `dimensionIds`.
 */
export function useElementDetails(
  path: string,
  ids: readonly string[],
  refreshKey: unknown,
  dimensionIds: readonly string[] = [],
): ReadonlyMap<string, Fields> {
  const others = ids.filter((id) => !dimensionIds.includes(id));
  const details = useElementRead(path, others, refreshKey, DETAILS);
  const dimensions = useElementRead(path, dimensionIds, refreshKey, DIMENSIONS);
  return dimensions.size === 0 ? details : new Map([...details, ...dimensions]);
}

export async function readDimensionData(
  path: string,
  ids: readonly string[],
): Promise<ReadonlyMap<string, Fields>> {
  return (await readElements(path, ids, DIMENSIONS)) ?? new Map();
}

export type ElementMarker = 'none' | { readonly name: string };

const MARKERS: ElementRead<ElementMarker> = {
  command: 'GetMarkerParametersOfElements',
  list: 'markerParametersOfElements',
  pick: ({ error, libPart }) => {
    if (error) {
      const hasNone = isRecord(error) && String(error.message).includes('has no marker');
      return hasNone ? 'none' : undefined;
    }
    const name = filledText(fieldsOf(libPart).name);
    return name === undefined ? undefined : { name };
  },
};

export function useMarkerParameters(path: string, ids: readonly string[], refreshKey: unknown) {
  return useElementRead(path, ids, refreshKey, MARKERS);
}

export function markerSummary(markers: ReadonlyMap<string, ElementMarker>, ids: readonly string[]): string {
  const names = new Set<string>();
  for (const id of ids) {
    const marker = markers.get(id);
    if (!marker) return '—';
    names.add(marker === 'none' ? 'No Marker' : marker.name);
  }
  const [name = '—'] = names;
  return names.size > 1 ? '<varies>' : name;
}

/** `value` is sent to Archicad: a GUID in upper case, or a name. */
export interface AttributeChoice {
  readonly value: string;
  readonly label: string;
}

const byLabel = new Intl.Collator(undefined, { numeric: true });

/**
 * Reads the project's attributes of one type, such as its pen sets. `command` returns them as records below
 * `item`.
 */
export async function readAttributeChoices(
  path: string,
  attributeType: string,
  { command, list, item }: { readonly command: string; readonly list: string; readonly item: string },
): Promise<readonly AttributeChoice[]> {
  const found = await readArchicad(path, 'GetAttributesByType', { attributeType }, true);
  const ids = found?.attributeIds;
  if (!Array.isArray(ids) || ids.length === 0) return [];
  const isPenTables = command === 'GetPenTables';
  const parameters = isPenTables ? { attributeIds: ids, fields: ['isActiveForModel'] } : { attributes: ids };
  return recordsOf((await readArchicad(path, command, parameters))?.[list])
    .flatMap((entry) => {
      const attribute = isRecord(entry[item]) ? entry[item] : entry;
      const guid = guidOf(attribute);
      return entry.error || guid === null ? [] : [{ value: guid, label: textOr(attribute.name, '') }];
    })
    .sort((a, b) => byLabel.compare(a.label, b.label));
}

/** Maximum number of elements in one request. Larger ones would delay other requests to Archicad. */
const MAX_IN_REQUEST = 500;

export function batches<Item>(items: readonly Item[], size = MAX_IN_REQUEST): readonly (readonly Item[])[] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, at) =>
    items.slice(at * size, (at + 1) * size),
  );
}

/** Returns null if the values differ or one of them is unknown. */
export function commonValue<Value>(values: readonly (Value | undefined)[]): Value | null {
  const [first] = values;
  return first !== undefined && values.every((value) => value === first) ? first : null;
}
