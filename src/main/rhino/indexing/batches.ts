import { createHash } from 'node:crypto';
import { basename, extname } from 'node:path';
import type { RhinoCatalog, RhinoObject } from '../../../shared/cad/rhino/document';
import type { IndexBatch, IndexEntity, IndexGeometry, IndexPropKey } from '../../modelIndex/batch';

/** Id of the entity for the document itself, which also covers everything that isn't an object. */
export const DOCUMENT_ID = 'document';

const ANNOTATIONS: ReadonlySet<string> = new Set(['Annotation', 'TextDot', 'Hatch', 'Detail']);

export const titleOf = ({ title }: RhinoCatalog, file: string): string =>
  title || basename(file, extname(file));

/** Leaves out fields that change all the time. */
export function catalogVersion({ units, tolerance, layers, materials, blocks, named_views }: RhinoCatalog) {
  return digestOf([units, tolerance, layers, materials, blocks, named_views]);
}

/**
 * Returns the checksums of an object. Those of a block instance stay the same when its block is edited, so its
 * bounds are added. Objects that were read from a file have no checksums, so all their indexed fields are hashed.
 */
export function objectVersion(object: RhinoObject): string {
  const { geometry_crc, attributes_crc, block, bounds } = object;
  if (geometry_crc === 0 && attributes_crc === 0) return digestOf(object);
  const version = `${geometry_crc}:${attributes_crc}`;
  return block === null ? version : `${version}:${digestOf(bounds)}`;
}

export const blockId = (name: string): string => `block:${name}`;

const digestOf = (value: unknown): string =>
  createHash('sha1').update(JSON.stringify(value)).digest('hex').slice(0, 16);

const batchOf = (
  domain: IndexBatch['domain'],
  entities: readonly IndexEntity[],
  more: Partial<IndexBatch> = {},
): IndexBatch => ({ domain, subjects: entities.map(({ id }) => id), entities, ...more });

/** Returns a batch that replaces all entities of a domain. */
const wholeBatch = (
  domain: IndexBatch['domain'],
  entities: readonly IndexEntity[],
  more?: Partial<IndexBatch>,
): IndexBatch => batchOf(domain, entities, { ...more, isWhole: true });

export function rhinoDocumentBatch(catalog: RhinoCatalog, file: string): IndexBatch {
  const { units, unit_scale_m, tolerance } = catalog;
  const entity = {
    id: DOCUMENT_ID,
    kind: 'document',
    class: 'RhinoDoc',
    name: titleOf(catalog, file),
    version: catalogVersion(catalog),
  };
  return wholeBatch('document', [entity], { meta: { units, unit_scale_m, tolerance } });
}

export function rhinoCatalogBatch({ layers, materials, unit_scale_m }: RhinoCatalog): IndexBatch {
  return wholeBatch('catalog', [
    ...layers.map(({ id, path, parent, color, visible, locked }) => ({
      id: `layer:${id}`,
      unique_id: id,
      kind: 'workset',
      name: path,
      // Objects are read again if the version of their layer changes: their colours often come from it, and
      // Rhino doesn't report them as changed after a change of units.
      version: digestOf([color, unit_scale_m]),
      parent: parent === null ? null : `layer:${parent}`,
      extra: { color, visible, locked },
    })),
    ...materials.map(({ id, name, color, transparency }) => ({
      id: `material:${id}`,
      unique_id: id,
      kind: 'material',
      name,
      extra: { color, transparency },
    })),
  ]);
}

export const rhinoTypesBatch = ({ blocks }: RhinoCatalog): IndexBatch =>
  wholeBatch(
    'types',
    blocks.map(({ id, name, description, objects, instances }) => ({
      id: blockId(name),
      unique_id: id,
      kind: 'family',
      name,
      extra: { description, objects, instances },
    })),
  );

export const rhinoViewsBatch = ({ named_views }: RhinoCatalog): IndexBatch =>
  wholeBatch(
    'views',
    named_views.map((name) => ({ id: `view:${name}`, kind: 'view', name, class: 'NamedView' })),
  );

function rhinoObjectEntity(object: RhinoObject): IndexEntity {
  const { id, type, name, layer, layer_path, block, color, hidden, locked, description } = object;
  return {
    id,
    unique_id: id,
    kind: ANNOTATIONS.has(type) ? 'annotation' : 'element',
    category: layer_path,
    class: type,
    name: name || null,
    type: block === null ? null : blockId(block),
    workset: layer === null ? null : `layer:${layer}`,
    version: objectVersion(object),
    extra: { color, hidden, locked, description },
  };
}

export function rhinoElementsBatch(
  objects: readonly RhinoObject[],
  scale: number,
  deleted?: readonly string[],
): IndexBatch {
  const geometry = objects.flatMap(({ id, bounds }): readonly IndexGeometry[] => {
    if (!bounds) return [];
    const bbox = bounds.flat().map((length) => length * scale);
    return [{ id, bbox, elevation: bbox[2] }];
  });
  const keys = new Set(objects.flatMap(({ user_text }) => Object.keys(user_text)));
  const prop_keys = [...keys].map(
    (key): IndexPropKey => ({ key, name: key, group: 'User text', storage: 'string' }),
  );
  const props = objects.flatMap(({ id, user_text }) =>
    Object.entries(user_text).map(([key, text]) => [id, key, plainNumberIn(text), text, null, 0] as const),
  );
  return batchOf('elements', objects.map(rhinoObjectEntity), {
    full: true,
    geometry,
    prop_keys,
    props,
    ...(deleted && { deleted }),
  });
}

/**
 * Returns the number that a user text consists of, also with a decimal comma. Null for marks such as "007",
 * and for "1,250" and "2.400", which may also mean 1250 and 2400.
 */
function plainNumberIn(text: string): number | null {
  const isPlain = /^-?(0|[1-9]\d*)([.,]\d+)?$/.test(text) && !/^-?[1-9]\d{0,2}[.,]\d{3}$/.test(text);
  const number = isPlain ? Number(text.replace(',', '.')) : Number.NaN;
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : null;
}
