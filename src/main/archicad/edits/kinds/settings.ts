import { categoryValuesIn } from '../../../../shared/cad/archicad/answers/categories';
import { onlyClassificationIn } from '../../../../shared/cad/archicad/answers/classifications';
import type { OpParameter } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { itemsOf, recordsOf } from '../../../../shared/read';
import { elementsOf } from '../../bridge';
import { readDetails, sendToEach } from '../replies';
import { restoring } from '../undo/inverses';
import { favoriteSnapshot } from '../undo/stateReaders';
import { modification } from './modification';
import type { EditedArchicad, OperationKinds } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;
type Ids = readonly string[];

export const settings = {
  ...modification,
  'ac.header': {
    showsInElements: true,
    run: (archicad, { ids, set }) =>
      sendToEach(archicad, ['SetDetailsOfElements', 'elementsWithDetails', 'elementId'], ids, {
        details: set,
      }),
    async inverse({ ids, set }, archicad) {
      const entries = await readDetails(archicad, ids, ['id', 'floorIndex', 'layerIndex', 'drawIndex']);
      const names = Object.keys(set);
      if ([...entries.values()].some((entry) => names.some((name) => entry[name] === undefined))) return null;
      const old = new Map(
        [...entries].map(([id, entry]) => [id, Object.fromEntries(names.map((name) => [name, entry[name]]))]),
      );
      return restoring(old, (of, values) => ({ op: 'ac.header', ids: of, set: values }));
    },
  },
  'ac.property': {
    run: (archicad, { ids, propertyId, value }) =>
      sendToEach(archicad, ['SetPropertyValuesOfElements', 'elementPropertyValues', 'elementId'], ids, {
        propertyId: { guid: propertyId },
        propertyValue: { value },
      }),
    async inverse({ ids, propertyId }, archicad) {
      const old = await readAll(archicad, ids, {
        command: 'GetPropertyValuesOfElements',
        parameters: { properties: [{ propertyId: { guid: propertyId } }], includeAvailability: true },
        list: 'propertyValuesForElements',
        pick({ propertyValues }) {
          const [entry] = recordsOf(propertyValues);
          const value = isRecord(entry?.propertyValue) ? entry.propertyValue.value : undefined;
          return typeof value === 'string' && entry?.isAvailable !== false ? value : undefined;
        },
      });
      return restoring(old, (of, value) => ({ op: 'ac.property', ids: of, propertyId, value }));
    },
  },
  'ac.classification': {
    run: (archicad, { ids, systemId, itemId }) =>
      sendToEach(archicad, ['SetClassificationsOfElements', 'elementClassifications', 'elementId'], ids, {
        classificationId: {
          classificationSystemId: { guid: systemId },
          // Without an item, the elements lose their classification in this system.
          ...(itemId && { classificationItemId: { guid: itemId } }),
        },
      }),
    async inverse({ ids, systemId }, archicad) {
      const old = await readAll(archicad, ids, {
        command: 'GetClassificationsOfElements',
        parameters: { classificationSystemIds: [{ classificationSystemId: { guid: systemId } }] },
        list: 'elementClassifications',
        pick: (entry) => onlyClassificationIn(entry)?.item,
      });
      return restoring(old, (of, itemId) => ({ op: 'ac.classification', ids: of, systemId, itemId }));
    },
  },
  'ac.category': {
    run: (archicad, { ids, type, valueId }) =>
      sendToEach(archicad, ['SetCategoryValuesOfElements', 'elementCategoryValues', 'elementId'], ids, {
        type,
        categoryValueId: { guid: valueId },
      }),
    async inverse({ ids, type }, archicad) {
      const old = await readAll(archicad, ids, {
        command: 'GetCategoryValuesOfElements',
        list: 'categoryValuesOfElements',
        pick: (entry) => categoryValuesIn(entry).find((value) => value.type === type)?.guid,
      });
      return restoring(old, (of, valueId) => ({ op: 'ac.category', ids: of, type, valueId }));
    },
  },
  'ac.gdl': {
    run: (archicad, { ids, params }) =>
      sendToEach(archicad, ['SetGDLParametersOfElements', 'elementsWithGDLParameters', 'elementId'], ids, {
        gdlParameters: params,
      }),
    async inverse({ ids, params }, archicad) {
      const old = await readAll(archicad, ids, {
        command: 'GetGDLParametersOfElements',
        list: 'gdlParametersOfElements',
        pick: ({ parameters }) => current(parameters, params),
      });
      return restoring(old, (of, values) => ({ op: 'ac.gdl', ids: of, params: values }));
    },
  },
  'ac.marker': {
    run: (archicad, { ids, params }) =>
      sendToEach(
        archicad,
        ['SetMarkerParametersOfElements', 'elementsWithMarkerParameters', 'elementId'],
        ids,
        {
          markerParameters: params,
        },
      ),
    async inverse({ ids, params }, archicad) {
      const old = await readAll(archicad, ids, {
        command: 'GetMarkerParametersOfElements',
        list: 'markerParametersOfElements',
        pick: ({ parameters }) => current(parameters, params),
      });
      if (ids.some((id) => old.get(id)?.length !== params.length)) return null;
      return restoring(old, (of, values) => ({ op: 'ac.marker', ids: of, params: values }));
    },
  },
  'ac.libPart': {
    run: (archicad, { ids, libraryPart }) =>
      sendToEach(archicad, ['ChangeLibraryPartOfElements', 'elementsWithLibraryPart', 'elementId'], ids, {
        libraryPart: { name: libraryPart },
        keepParameters: true,
        keepSize: true,
      }),
    inverse: ({ ids }, archicad, position) => favoriteSnapshot(archicad, ids, position),
  },
} satisfies Partial<OperationKinds>;

interface ElementRead<Value> {
  readonly command: string;
  readonly parameters?: Fields;
  /** Name of the list in the response that has one entry for each element. */
  readonly list: string;
  /** Returns undefined if the value could not be restored. */
  readonly pick: (entry: Fields) => Value | undefined;
}

async function readAll<Value>(
  archicad: EditedArchicad,
  ids: Ids,
  { command, parameters, list, pick }: ElementRead<Value>,
): Promise<ReadonlyMap<string, Value>> {
  const reply = await archicad.tapir(command, { elements: elementsOf(ids), ...parameters });
  const entries = itemsOf(reply[list]);
  return new Map(
    ids.flatMap((id, index) => {
      const entry = entries[index];
      const value = isRecord(entry) && !entry.error ? pick(entry) : undefined;
      return value === undefined ? [] : [[id, value] as const];
    }),
  );
}

/** Returns the current values of the parameters to be written, or undefined if none is known. */
function current(parameters: unknown, written: readonly OpParameter[]): readonly OpParameter[] | undefined {
  const values = new Map(recordsOf(parameters).map(({ name, value }) => [name, value]));
  const known = written.flatMap(({ name }) => {
    const value = values.get(name);
    return value === undefined ? [] : [{ name, value }];
  });
  return known.length > 0 ? known : undefined;
}
