import type { ArchicadOp, ArchicadOpKind } from '../../../../shared/cad/archicad/operations';
import { recordsOf } from '../../../../shared/read';
import { ArchicadBridgeError } from '../../bridge';
import type { EditedArchicad } from '../kinds/operationKind';
import { readGroupMembers } from '../kinds/relations';
import { readElementTrims } from '../kinds/trims';
import { readDetails, uniqueIds } from '../replies';
import { archicadOpTouchedIds } from '../sequence';
import { readSolidLinks, solidLinkKey } from './stateReaders';

/** Reads responses that contain the ids of everything of one kind in the project. */
type ListReader = (archicad: EditedArchicad) => Promise<readonly unknown[]>;

const ATTRIBUTE_TYPES = [
  'Surface',
  'BuildingMaterial',
  'Composite',
  'Profile',
  'Fill',
  'Line',
  'ZoneCategory',
  'Layer',
];

const inTurn = async <Item>(
  items: readonly Item[],
  ask: (item: Item) => Promise<unknown>,
): Promise<readonly unknown[]> => {
  const replies: unknown[] = [];
  for (const item of items) replies.push(await ask(item));
  return replies;
};

const attributes: ListReader = (archicad) =>
  inTurn(ATTRIBUTE_TYPES, (attributeType) => archicad.tapir('GetAttributesByType', { attributeType }));

const properties: ListReader = async (archicad) => [await archicad.tapir('GetAllProperties')];

const classifications: ListReader = async (archicad) => {
  const systems = await archicad.tapir('GetClassificationSystems');
  const ids = recordsOf(systems.classificationSystems).map(({ classificationSystemId }) => ({
    classificationSystemId,
  }));
  return [systems, ...(await inTurn(ids, (id) => archicad.official('GetAllClassificationsInSystem', id)))];
};

const DESIGN_OPTIONS = [
  ['GetDesignOptionSets', 'designOptionSets', 'designOptionSetId'],
  ['GetDesignOptions', 'designOptions', 'designOptionId'],
  ['GetDesignOptionCombinations', 'designOptionCombinations', 'designOptionCombinationId'],
] as const;

/** Returns only the entries' own ids, because a combination may still refer to deleted options. */
const designOptions: ListReader = (archicad) =>
  inTurn(DESIGN_OPTIONS, async ([command, list, idField]) =>
    recordsOf((await archicad.tapir(command))[list]).map((entry) => entry[idField]),
  );

const navigatorItems: ListReader = (archicad) =>
  inTurn(['ProjectMap', 'PublicViewMap', 'LayoutBook'], (navigatorMapId) =>
    archicad.tapir('GetNavigatorItemTree', { navigatorMapId }),
  );

/** Readers for the ids in an operation that don't belong to elements, keyed by operation. */
const LISTS: Readonly<Partial<Record<ArchicadOpKind, ListReader>>> = {
  'ac.modify': attributes,
  'ac.attr.save': attributes,
  'ac.attr.delete': attributes,
  'ac.property': properties,
  'ac.prop.groupDelete': properties,
  'ac.prop.update': properties,
  'ac.prop.delete': properties,
  'ac.classification': classifications,
  'ac.class.create': classifications,
  'ac.class.update': classifications,
  'ac.class.delete': classifications,
  'ac.option.move': designOptions,
  'ac.option.setRename': designOptions,
  'ac.option.setDelete': designOptions,
  'ac.option.rename': designOptions,
  'ac.option.delete': designOptions,
  'ac.option.comboCreate': designOptions,
  'ac.option.comboRename': designOptions,
  'ac.option.comboActive': designOptions,
  'ac.option.comboDelete': designOptions,
  'ac.nav.rename': navigatorItems,
  'ac.nav.delete': navigatorItems,
  'ac.nav.clone': navigatorItems,
  'ac.ungroup': async (archicad) => [...(await readGroupMembers(archicad)).keys()],
  'ac.favorite': async (archicad) => [await archicad.tapir('GetFavoriteFolders')],
};

const GUID = /[0-9A-F]{8}(?:-[0-9A-F]{4}){3}-[0-9A-F]{12}/g;

/**
 * Returns what an operation names and the project no longer has: elements, and also properties,
 * classifications, attributes and the like. Returns nothing if Archicad can't tell.
 */
export async function deletedThings(archicad: EditedArchicad, op: ArchicadOp): Promise<readonly string[]> {
  try {
    return await findDeleted(archicad, op);
  } catch (error) {
    if (error instanceof ArchicadBridgeError) return [];
    throw error;
  }
}

async function findDeleted(archicad: EditedArchicad, op: ArchicadOp): Promise<readonly string[]> {
  const readLists = LISTS[op.op];
  const named = readLists ? (JSON.stringify(op).match(GUID) ?? []) : archicadOpTouchedIds(op);
  const listed = JSON.stringify((await readLists?.(archicad)) ?? []);
  const unlisted = uniqueIds(named).filter((guid) => !listed.includes(guid));
  const elements = await readDetails(archicad, unlisted, ['type']);
  return [
    ...unlisted.filter((guid) => !elements.has(guid)),
    ...(op.op === 'ac.favorite' && !listed.includes(op.favorite) ? [op.favorite] : []),
    ...(await withoutConnection(archicad, op)),
  ];
}

/** Returns existing elements whose link or trim was deleted. */
async function withoutConnection(archicad: EditedArchicad, op: ArchicadOp): Promise<readonly string[]> {
  if (op.op === 'ac.solidUnlink') {
    const targets = op.links.map(({ target }) => target);
    const links = await readSolidLinks(archicad, targets);
    return op.links.filter((link) => !links.has(solidLinkKey(link))).map(({ target }) => target);
  }
  if (op.op !== 'ac.untrim' || !op.pairs) return [];
  const trims = await readElementTrims(
    archicad,
    op.pairs.map(({ id }) => id),
  );
  const isThere = (pair: { readonly id: string; readonly trimmer: string }) =>
    trims.some(({ id, trimmer }) => id === pair.id && trimmer === pair.trimmer);
  return op.pairs.filter((pair) => !isThere(pair)).map(({ id }) => id);
}
