import { isDeepStrictEqual } from 'node:util';
import {
  type ClassificationItem,
  classificationItemsIn,
  classificationSystemsIn,
} from '../../../../shared/cad/archicad/answers/classifications';
import { propertiesIn } from '../../../../shared/cad/archicad/answers/properties';
import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { filledOr, itemsOf, recordsOf, textOr } from '../../../../shared/read';
import { heldBackResult, writeUnlessChanged } from '../heldBack';
import { errorMessage, madeGuid, perIdOutcome, refusalMessage, sendToEach } from '../replies';
import { deleteMade, restoreBefore } from '../undo/inverses';
import type { CreatedAttribute, EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

/** Attribute types that can be written, with the commands and field names for writing and reading them. */
const attributeCommandsByType = {
  ZoneCategory: {
    write: ['CreateZoneCategories', 'zoneCategoryDataArray'],
    read: ['GetZoneCategories', 'zoneCategories', 'zoneCategory'],
  },
  BuildingMaterial: {
    write: ['CreateBuildingMaterials', 'buildingMaterialDataArray'],
    read: ['GetBuildingMaterials', 'buildingMaterials', 'buildingMaterial'],
  },
  Surface: {
    write: ['CreateSurfaces', 'surfaceDataArray'],
    read: ['GetSurfaces', 'surfaces', 'surface'],
  },
} as const;

type WrittenType = keyof typeof attributeCommandsByType;
type AttributeItem = ArchicadOp<'ac.attr.save'>['items'][number];

/** Operations on data that elements refer to: attributes, properties and classifications. */
export const definitions = {
  'ac.attr.save': {
    run: saveAttributes,
    withoutRefused(op, result) {
      const isRefused = refusalIn(result);
      return { ...op, items: op.items.filter(({ data }) => !isRefused(data)) };
    },
    inverse: ({ attributeType, items }) => {
      const changed = items.filter(({ data }) => isKnown(data));
      const before = changed.flatMap(({ data, before: old }) => {
        if (!old) return [];
        const item = { data: { ...old, index: data.index } };
        // Only the fields that the edit has changed are restored, so that changes by others are kept.
        return guidOf(old) ? [{ ...item, only: differingFields(old, data) }] : [item];
      });
      if (before.length < changed.length) return null;
      return {
        undo(result) {
          const { createdAttributes } = result;
          const isRefused = refusalIn(result);
          const written = before.filter((_, index) => !isRefused(changed[index]?.data));
          return [
            ...(createdAttributes.length > 0
              ? [{ op: 'ac.attr.delete', attributes: createdAttributes } as const]
              : []),
            ...(written.length > 0 ? [{ op: 'ac.attr.save', attributeType, items: written } as const] : []),
          ];
        },
      };
    },
  },
  'ac.attr.delete': {
    async run(archicad, { attributes }) {
      const attributesToDelete = attributes.map(({ attributeType, guid }) => ({
        attributeType,
        attributeId: { attributeId: { guid } },
      }));
      const reply = await archicad.tapir('DeleteAttributes', { attributesToDelete });
      return perIdOutcome(
        reply,
        attributes.map(({ guid }) => guid),
      );
    },
    inverse: null,
  },

  'ac.prop.groupCreate': {
    async run(archicad, { name }) {
      const parameters = { propertyGroups: [{ propertyGroup: { name } }] };
      const [entry] = itemsOf((await archicad.tapir('CreatePropertyGroups', parameters)).propertyGroupIds);
      return (
        madeAttribute('PropertyGroup', madeGuid(entry, 'propertyGroupId')) ??
        creationFailed(name, entry, 'Archicad did not create the group')
      );
    },
    inverse: deleteMade((groupIds) => ({ op: 'ac.prop.groupDelete', groupIds })),
  },
  'ac.prop.groupDelete': {
    run: (archicad, { groupIds }) =>
      sendToEach(archicad, ['DeletePropertyGroups', 'propertyGroupIds', 'propertyGroupId'], groupIds),
    inverse: null,
  },
  'ac.prop.create': {
    run: createProperty,
    inverse: deleteMade((propertyIds) => ({ op: 'ac.prop.delete', propertyIds })),
  },
  'ac.prop.update': {
    run: (archicad, { propertyId, set, before }) => {
      const command = ['UpdatePropertyDefinitions', 'propertyDefinitions', 'propertyId'] as const;
      return writeUnlessChanged(archicad, {
        set,
        before,
        readNow: () => readProperty(archicad, propertyId),
        nameOf: ({ name }) => textOr(name, ''),
        write: (fields) => sendToEach(archicad, command, [propertyId], fields),
      });
    },
    inverse: restoreBefore(({ propertyId, set, before }) => ({
      op: 'ac.prop.update',
      propertyId,
      set: before,
      before: set,
    })),
  },
  'ac.prop.delete': {
    run: (archicad, { propertyIds }) =>
      sendToEach(archicad, ['DeletePropertyDefinitions', 'propertyIds', 'propertyId'], propertyIds),
    inverse: null,
  },

  'ac.class.create': {
    run: createClassificationItem,
    inverse: deleteMade((itemIds) => ({ op: 'ac.class.delete', itemIds })),
  },
  'ac.class.update': {
    run: (archicad, { itemId, set, before }) => {
      const command = ['UpdateClassificationItems', 'classificationItems', 'classificationItemId'] as const;
      return writeUnlessChanged(archicad, {
        set,
        before,
        async readNow() {
          const item = (await allClassificationItems(archicad)).find(({ guid }) => guid === itemId);
          return item && { id: item.code, name: item.name, description: item.description };
        },
        nameOf: ({ id, name }) => filledOr(name, textOr(id, '')),
        write: (fields) => sendToEach(archicad, command, [itemId], fields),
      });
    },
    inverse: restoreBefore(({ itemId, set, before }) => ({
      op: 'ac.class.update',
      itemId,
      set: before,
      before: set,
    })),
  },
  'ac.class.delete': {
    run: (archicad, { itemIds }) => {
      const command = ['DeleteClassificationItems', 'classificationItemIds', 'classificationItemId'] as const;
      return sendToEach(archicad, command, itemIds);
    },
    inverse: null,
  },
} satisfies Partial<OperationKinds>;

export const madeAttribute = (
  attributeType: CreatedAttribute['attributeType'],
  guid: string | null,
): Partial<OpResult> | null => (guid ? { createdAttributes: [{ attributeType, guid }] } : null);

/** Reports a failed creation under the name that the user has entered. */
export const creationFailed = (id: string, entry: unknown, fallback: string): Partial<OpResult> => ({
  failed: [{ id, message: errorMessage(entry, fallback) }],
});

/**
 * Whether the attribute already exists in the project, which gives it an index. Pages may send an empty text
 * for a new attribute.
 */
const isKnown = ({ index }: Fields): boolean => index !== undefined && index !== null && index !== '';

const nameOf = (data: Fields | undefined): string => filledOr(data?.name, 'attribute');

/** Returns a function that checks whether an attribute was refused or held back. */
function refusalIn({ failed }: OpResult): (data: Fields | undefined) => boolean {
  const refused = new Set(failed.map(({ id }) => id));
  return (data) => refused.has(nameOf(data));
}

const isWritten = (type: string): type is WrittenType => type in attributeCommandsByType;

async function saveAttributes(
  archicad: EditedArchicad,
  { attributeType, items }: ArchicadOp<'ac.attr.save'>,
): Promise<Partial<OpResult>> {
  if (!isWritten(attributeType)) throw new Error(`Dolva can’t change attributes of type “${attributeType}”.`);
  const [command, list] = attributeCommandsByType[attributeType].write;
  const save = async (entries: readonly Fields[], overwriteExisting: boolean) => {
    if (entries.length === 0) return [];
    const sent = entries.map(({ attributeId: _known, ...data }) => data);
    const reply = await archicad.tapir(command, { [list]: sent, overwriteExisting });
    const answers = itemsOf(reply.attributeIds);
    const fallback = `Archicad did not ${overwriteExisting ? 'change' : 'create'} it`;
    return entries.map((data, index) => ({
      guid: madeGuid(answers[index], 'attributeId'),
      refusal: { id: nameOf(data), message: errorMessage(answers[index], fallback) },
    }));
  };
  // Like an undo, a redo only writes the fields that the edit has changed, whatever their values are now.
  const known = items
    .filter(({ data }) => isKnown(data))
    .map((item) => {
      const { data, before } = item;
      return archicad.isStep && guidOf(before) ? { data, only: differingFields(before ?? {}, data) } : item;
    });
  const now = await readAgain(archicad, attributeType, known);
  const overtaken = known.filter(({ before }) => guidOf(before) && !isAsRead(before, now(before)));
  const made = await save(
    items.flatMap(({ data }) => (isKnown(data) ? [] : [data])),
    false,
  );
  const changed = await save(
    known.flatMap((item) => (overtaken.includes(item) ? [] : [dataToWrite(item, now(item.data))])),
    true,
  );
  const refused = [...made, ...changed].flatMap(({ guid, refusal }) => (guid ? [] : [refusal]));
  const { failed } = heldBackResult(
    overtaken.map(({ before }) => nameOf(before)),
    overtaken.map(({ data }) => nameOf(data)),
  );
  return {
    ok: changed.flatMap(({ guid }) => guid ?? []),
    createdAttributes: made.flatMap(({ guid }) => (guid ? [{ attributeType, guid }] : [])),
    failed: [...failed, ...refused],
  };
}

/**
 * Reads the current attributes. Archicad only accepts complete records, which must not overwrite changes that
 * were made there in the meantime.
 */
async function readAgain(
  archicad: EditedArchicad,
  attributeType: WrittenType,
  items: readonly AttributeItem[],
): Promise<(record: Fields | undefined) => Fields | undefined> {
  const ids = items.flatMap(({ data, before, only }) => guidOf(before) ?? (only && guidOf(data)) ?? []);
  if (ids.length === 0) return () => undefined;
  const [command, list, entryName] = attributeCommandsByType[attributeType].read;
  const attributeIds = ids.map((guid) => ({ attributeId: { guid } }));
  const entries = recordsOf((await archicad.tapir(command, { attributeIds }))[list]);
  const records = new Map(
    entries.map((entry) => {
      const record = isRecord(entry[entryName]) ? entry[entryName] : entry;
      return [guidOf(record), record];
    }),
  );
  return (record) => records.get(guidOf(record));
}

const differingFields = (one: Fields, other: Fields): readonly string[] =>
  Object.keys({ ...one, ...other }).filter(
    (field) => field !== 'attributeId' && field !== 'index' && !isDeepStrictEqual(one[field], other[field]),
  );

const isAsRead = (before: Fields = {}, now: Fields | undefined): boolean =>
  now !== undefined && differingFields(before, now).length === 0;

function dataToWrite({ data, only }: AttributeItem, now: Fields | undefined): Fields {
  if (!only || !now) return data;
  return { ...now, index: data.index, ...Object.fromEntries(only.map((field) => [field, data[field]])) };
}

async function createProperty(
  archicad: EditedArchicad,
  { name, description = '', type, isEditable = true, group }: ArchicadOp<'ac.prop.create'>,
): Promise<Partial<OpResult>> {
  const availability = (await allClassificationItems(archicad)).map(({ guid }) => ({
    classificationItemId: { guid },
  }));
  const propertyDefinition = { name, description, type, isEditable, availability, group: { name: group } };
  const parameters = { propertyDefinitions: [{ propertyDefinition }] };
  const [entry] = itemsOf((await archicad.tapir('CreatePropertyDefinitions', parameters)).propertyIds);
  return (
    madeAttribute('Property', madeGuid(entry, 'propertyId')) ??
    creationFailed(name, entry, 'Archicad did not create the property')
  );
}

async function createClassificationItem(
  archicad: EditedArchicad,
  { system, id, name, description = '', parent }: ArchicadOp<'ac.class.create'>,
): Promise<Partial<OpResult>> {
  const item = {
    classificationSystemId: { guid: system },
    classificationItemDetails: { id, name, description },
    ...(parent !== undefined && { parentClassificationItemId: { guid: parent } }),
  };
  const reply = await archicad.tapir('CreateClassificationItems', { newClassificationItems: [item] });
  const message = refusalMessage(itemsOf(reply.executionResults)[0] ?? reply);
  if (message !== null) return { failed: [{ id, message }] };
  // Archicad doesn't return the id of the new item.
  const made = await findClassificationItem(archicad, system, id, parent ?? null);
  return madeAttribute('ClassificationItem', made) ?? {};
}

async function readProperty(archicad: EditedArchicad, guid: string): Promise<Fields | undefined> {
  const response = await archicad.tapir('GetAllProperties', { propertyTypes: ['Custom'] });
  const found = propertiesIn(response).find((property) => property.guid === guid);
  return found && { name: found.name, description: found.description };
}

async function classificationItems(
  archicad: EditedArchicad,
  system: string,
): Promise<readonly ClassificationItem[]> {
  const parameters = { classificationSystemId: { guid: system } };
  return classificationItemsIn(await archicad.official('GetAllClassificationsInSystem', parameters));
}

/** Returns the items of all classification systems. */
async function allClassificationItems(archicad: EditedArchicad): Promise<readonly ClassificationItem[]> {
  const reply = await archicad.tapir('GetClassificationSystems');
  const items: ClassificationItem[] = [];
  for (const { guid } of classificationSystemsIn(reply)) {
    items.push(...(await classificationItems(archicad, guid)));
  }
  return items;
}

/** Finds an item below the given parent, because several parents may have an item with the same ID. */
async function findClassificationItem(
  archicad: EditedArchicad,
  system: string,
  id: string,
  parent: string | null,
): Promise<string | null> {
  const items = await classificationItems(archicad, system);
  const found = items.find((item) => item.code === id && item.parent === parent);
  return found?.guid ?? null;
}
