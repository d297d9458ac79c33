import type { DesignOption } from '../../../shared/cad/archicad/answers/designOptions';
import type { PlanElement } from '../../../shared/cad/plan';
import { filledOr } from '../../../shared/read';
import type {
  IndexBatch,
  IndexEntity,
  IndexGeometry,
  IndexProp,
  IndexPropKey,
  IndexShape,
} from '../../modelIndex/batch';
import { withArchicadLock } from '../bridge';
import { readPlanElementsFull } from '../plan/elements';
import { askAbout, type Fields } from './ArchicadCommandSession';
import {
  readClassifications,
  readDesignOptionOfElements,
  readElementCategories,
  readGroupsOfElements,
} from './assignments';
import {
  elementGeometry,
  elementKind,
  elementRelationRows,
  elementShapes,
  elementTypeRef,
  elementVolume,
  libraryPart,
  planElementIndexFields,
} from './elementRows';
import { faceArea, type IndexMaterial, materialRows } from './materials';
import type { ProjectFacts, ProjectPropertyKeys } from './ProjectFacts';
import {
  quantityKey,
  readElementSettings,
  readGdlParameters,
  readIfcProperties,
  readQuantities,
} from './parameters';
import { type PropertyValues, readPropertyValues, samplePropertyAvailability } from './properties';
import type { RelationRow } from './relations';
import { humanizeKey, type KeyedValue, type ValueCell } from './values';
import { type DigestInputs, elementDigest, elementShapeStamp } from './versions';

const MEASURED = new Set([
  'Wall',
  'Column',
  'Beam',
  'Slab',
  'Roof',
  'Shell',
  'Morph',
  'Zone',
  'ColumnSegment',
  'BeamSegment',
]);
const FROM_LIBRARY = new Set(['Object', 'Lamp', 'Door', 'Window', 'Skylight']);

export interface ReadEntities {
  readonly batch: IndexBatch;
  /** Ids of elements that no longer exist in Archicad. */
  readonly missing: readonly string[];
  readonly types: ReadonlyMap<string, string>;
}

/** Reads the data that, together with the modification stamp, determines the version of an element. */
export async function readDigestInputs(
  { io, sets, systems }: ProjectFacts,
  ids: readonly string[],
  readProperties: () => Promise<ReadonlyMap<string, PropertyValues>>,
): Promise<{
  readonly of: (id: string) => DigestInputs;
  readonly digestOf: (id: string) => string;
  readonly options: ReadonlyMap<string, DesignOption>;
}> {
  const digestProperties = new Set((await sets()).digest.map(({ guid }) => guid));
  const properties = await readProperties();
  const classifications = await readClassifications(io, ids, await systems());
  const categories = await readElementCategories(io, ids);
  const options = await readDesignOptionOfElements(io, ids);
  const groups = await readGroupsOfElements(io, ids);
  const of = (id: string): DigestInputs => ({
    classifications: classifications.get(id),
    categories: categories.get(id),
    properties: properties.get(id),
    option: options.get(id)?.guid,
    group: groups.get(id),
  });
  return { of, digestOf: (id) => elementDigest(of(id), digestProperties), options };
}

/** Reads everything that an index contains about elements, except how they are connected to each other. */
export async function readEntities(
  project: ProjectFacts,
  ids: readonly string[],
  isFull: boolean,
): Promise<ReadEntities> {
  if (ids.length === 0) return { batch: { domain: 'elements', full: isFull }, missing: [], types: new Map() };
  const { io, hasPlugin } = project;
  const { elements, details } = await withArchicadLock(io.port, () =>
    readPlanElementsFull(io.port, ids, { detailsForAll: hasPlugin() }),
  );
  const found = ids.filter((id) => elements.has(id));
  const typed = (types: ReadonlySet<string>) => found.filter((id) => types.has(elements.get(id)?.type ?? ''));

  const assigned = await readDigestInputs(project, found, () =>
    readAllProperties(project, found, elements, isFull),
  );
  const ifcIds = await askAbout(io, 'GetIFCIdsOfElements', found, ({ ifcId }) => filledOr(ifcId, null));
  const quantities = await readQuantities(io, typed(MEASURED));
  const parameters = await readGdlParameters(io, typed(FROM_LIBRARY));
  const ifcProperties = await readIfcProperties(io, found);
  const stamps = await project.stamps(found);

  const rows = new ElementRows(await project.propertyKeys(), await project.systems());
  const { composites } = await project.structures();
  const geometry: IndexGeometry[] = [];
  const shapes: IndexShape[] = [];
  const relations: RelationRow[] = [];
  const materials: IndexMaterial[] = [];
  /** Groups and library parts, keyed by id. They are only known from the elements that use them. */
  const used = new Map<string, IndexEntity>();
  for (const id of found) {
    const element = elements.get(id);
    if (!element) continue;
    const { classifications, categories = [], properties, option, group } = assigned.of(id);
    const groupId = group ? `group:${group}` : null;
    if (groupId) {
      used.set(groupId, { id: groupId, kind: 'group', class: 'Group', name: 'Group', unique_id: group });
    }
    const part = libraryPart(element);
    if (part) used.set(part.id, part);
    const own = details.get(id) ?? NOTHING;
    const measured = quantities.get(id);
    const stamp = stamps?.get(id) ?? elementShapeStamp(element);
    rows.entities.push({
      id,
      unique_id: id,
      kind: elementKind(element.type),
      ifc_guid: ifcIds.get(id),
      category: element.type,
      class: element.type,
      name: element.zone?.name || element.id || null,
      type: elementTypeRef(element),
      level: `story:${element.story}`,
      workset: `layer:${element.layer}`,
      group: groupId,
      design_option: option ? `opt:${option}` : null,
      extra: planElementIndexFields(element),
      version: `${stamp}.${assigned.digestOf(id)}${hasPlugin() ? '' : 'p'}`,
    });
    if (element.id) rows.put(id, ELEMENT_ID, { num: null, text: element.id });
    rows.put(id, DRAW_INDEX, { num: element.drawIndex, text: null }, { readOnly: true });
    rows.putProperties(id, properties);
    for (const [system, item] of classifications ?? []) rows.putClassification(id, system, item);
    for (const { type, guid, name } of categories) {
      const key = { key: `category:${type}`, name: humanizeKey(type), group: 'Categories', storage: 'ref' };
      rows.put(id, key, { num: null, text: name }, { ref: `catval:${guid}` });
    }
    rows.putAll(id, parameters.get(id), false);
    rows.putAll(id, ifcProperties.get(id), true);
    for (const { key, cell, ref } of readElementSettings(own)) {
      rows.put(id, key, ref ? { ...cell, text: null } : cell, { ref });
    }
    for (const [name, value] of measured?.values ?? []) {
      rows.put(id, quantityKey(name), { num: value, text: null }, { readOnly: true });
    }
    const composite = composites.get(element.composite ?? '');
    const volume = elementVolume(measured);
    const area = faceArea(element, own, composite, volume, measured?.skins);
    geometry.push(elementGeometry(id, element, own, measured, area));
    shapes.push(...elementShapes(id, element));
    relations.push(...elementRelationRows(id, element, groupId));
    if (!measured) continue;
    const material = element.material ?? own.buildingMaterialId;
    materials.push(...materialRows(id, { quantities: measured, composite, material, area, volume }));
  }

  const missing = ids.filter((id) => !elements.has(id));
  const batch: IndexBatch = {
    domain: 'elements',
    full: isFull,
    subjects: [...found, ...used.keys()],
    entities: [...rows.entities, ...used.values()],
    prop_keys: [...rows.keys.values()],
    props: rows.props,
    geometry,
    shapes,
    relations,
    materials,
    ...(isFull && { deleted: missing }),
  };
  return { batch, missing, types: new Map(found.map((id) => [id, elements.get(id)?.type ?? ''])) };
}

const NOTHING: Fields = {};

/**
 * Reads the properties of elements. Unless `isFull` is set, properties that only some types have are left out
 * if none of a type's samples has them.
 */
async function readAllProperties(
  { io, sets, types, learned }: ProjectFacts,
  ids: readonly string[],
  elements: ReadonlyMap<string, PlanElement>,
  isFull: boolean,
): Promise<ReadonlyMap<string, PropertyValues>> {
  const { perElement, perType } = await sets();
  if (isFull) return readPropertyValues(io, ids, [...perElement, ...perType]);
  const values = new Map(await readPropertyValues(io, ids, perElement));
  if (perType.length === 0) return values;
  const idsByType = groupedByType(ids, (id) => elements.get(id)?.type ?? '');
  if ([...idsByType.keys()].some((type) => !learned.has(type))) {
    // The samples come from the whole project, because the elements of one page may be alike.
    const typeOf = await types();
    const everywhere = groupedByType([...typeOf.keys()], (id) => typeOf.get(id) ?? '');
    const samples = [...idsByType].map(([type, same]) => [type, everywhere.get(type) ?? same] as const);
    await samplePropertyAvailability(io, new Map(samples), perType, learned);
  }
  for (const [type, same] of idsByType) {
    const known = learned.get(type);
    const available = perType.filter(({ guid }) => known?.has(guid));
    for (const [id, more] of await readPropertyValues(io, same, available)) {
      values.set(id, new Map([...(values.get(id) ?? []), ...more]));
    }
  }
  return values;
}

function groupedByType(
  ids: readonly string[],
  typeOf: (id: string) => string,
): ReadonlyMap<string, readonly string[]> {
  const groups = new Map<string, string[]>();
  for (const id of ids) {
    const type = typeOf(id);
    const group = groups.get(type);
    if (group) group.push(id);
    else groups.set(type, [id]);
  }
  return groups;
}

const ELEMENT_ID: IndexPropKey = {
  key: 'element_id',
  name: 'Element ID',
  group: 'Identity',
  storage: 'string',
};
const DRAW_INDEX: IndexPropKey = {
  key: 'draw_index',
  name: 'Draw order',
  group: 'Identity',
  storage: 'integer',
};

/** Collects rows, and each of their keys once. */
class ElementRows {
  readonly entities: IndexEntity[] = [];
  readonly props: IndexProp[] = [];
  readonly keys = new Map<string, IndexPropKey>();
  readonly #systemNames: ReadonlyMap<string, string>;

  constructor(
    private readonly propertyKeys: ProjectPropertyKeys,
    systems: readonly { readonly guid: string; readonly name: string }[],
  ) {
    this.#systemNames = new Map(systems.map(({ guid, name }) => [guid, name]));
  }

  put(
    id: string,
    key: IndexPropKey,
    { num, text }: ValueCell,
    { ref = null, readOnly = false }: { readonly ref?: string | null; readonly readOnly?: boolean } = {},
  ): void {
    if (!this.keys.has(key.key)) this.keys.set(key.key, key);
    this.props.push([id, key.key, num, text, ref, Number(readOnly)]);
  }

  putAll(id: string, values: readonly KeyedValue[] | undefined, readOnly: boolean): void {
    for (const { key, cell } of values ?? []) this.put(id, key, cell, { readOnly });
  }

  putProperties(id: string, values: PropertyValues | undefined): void {
    for (const [guid, cell] of values ?? []) {
      const known = this.propertyKeys.get(guid);
      if (cell && known) this.put(id, known.key, cell, { readOnly: known.isReadOnly });
    }
  }

  putClassification(id: string, system: string, item: string): void {
    const name = `Classification (${this.#systemNames.get(system) ?? system})`;
    const key = { key: `classification:${system}`, name, group: 'Classification', storage: 'ref' };
    this.put(id, key, { num: null, text: null }, { ref: `clsitem:${item}` });
  }
}
