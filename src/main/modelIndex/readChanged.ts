import type { IndexBatch, IndexEntity } from './batch';
import type { IndexSession } from './session';
import type { IndexStore } from './store/IndexStore';
import type { ChangedIds } from './syncModelIndex';

const MAX_ROWS = 2_000_000;
const QUERY_MS = 120_000;

type Store = Pick<IndexStore, 'query'>;

/** Queries for entities that refer to the given ones, and show their names or depend on their sizes. */
const USERS = [
  'SELECT native_id FROM entities WHERE type_ref IN (SELECT value FROM json_each(?))',
  'SELECT native_id FROM entities WHERE level_ref IN (SELECT value FROM json_each(?))',
  'SELECT native_id FROM entities WHERE workset_ref IN (SELECT value FROM json_each(?))',
  'SELECT e.native_id FROM relations r JOIN entities e ON e.eid = r.from_eid WHERE r.to_ref IN (SELECT value FROM json_each(?))',
  'SELECT e.native_id FROM materials m JOIN entities e USING (eid) WHERE m.material_ref IN (SELECT value FROM json_each(?))',
  'SELECT e.native_id FROM props p JOIN entities e USING (eid) WHERE p.ref IN (SELECT value FROM json_each(?))',
];

/**
 * Queries for the groups and library parts of changed elements, given as the first list, that no element uses any
 * more. The second list has those that the changed elements use now. Archicad lists neither, so they are only known
 * from the elements.
 */
const UNUSED = [
  ['group_ref', 'group:*'],
  ['type_ref', 'lib:*'],
].map(
  ([column, ids]) => `
  WITH changed (id) AS (SELECT value FROM json_each(?1))
  SELECT DISTINCT ${column} FROM entities WHERE native_id IN changed AND ${column} GLOB '${ids}'
    AND ${column} NOT IN (SELECT value FROM json_each(?2))
    AND ${column} NOT IN (
      SELECT ${column} FROM entities WHERE ${column} IS NOT NULL AND native_id NOT IN changed
    )`,
);

/** Query for the elements that have values of deleted properties. The list has the properties that still exist. */
const WITH_DELETED_PROPERTIES = `
  SELECT DISTINCT e.native_id FROM prop_keys k JOIN props p USING (kid) JOIN entities e USING (eid)
  WHERE k.project = 1 AND k.key NOT IN (SELECT value FROM json_each(?))`;

const isCatalogueEntry = (id: string): boolean => id.includes(':');

const groupsAndTypesIn = (batches: readonly IndexBatch[]): readonly string[] =>
  batches.flatMap(({ entities = [] }) =>
    entities.flatMap(({ group, type }) => [group ?? [], type ?? []].flat()),
  );

export interface ChangedRows {
  /**
   * Batches for the changed entities. They must be written after the dependent elements, which are found by
   * comparing these batches with the index.
   */
  readonly batches: readonly IndexBatch[];
  /** Ids of elements that haven't changed, but whose rows depend on a changed entity. */
  readonly dependent: readonly string[];
}

/**
 * Reads changed entities, and finds the elements that programs don't report although their rows are outdated:
 * doors in a moved wall, elements beside it, and elements whose layer, type or level was edited, renamed or deleted.
 * `catalogue` has batches that have already been read.
 */
export async function readChanged(
  store: Store,
  file: string,
  session: IndexSession,
  { touched, gone }: ChangedIds,
  catalogue: readonly IndexBatch[],
): Promise<ChangedRows> {
  const ids = async (sql: string, ...lists: readonly (readonly string[])[]): Promise<readonly string[]> => {
    const params = lists.map((list) => JSON.stringify(list));
    return (await rowsOf(store, file, sql, params)).map(([id]) => String(id));
  };
  const hosted = await ids(
    `SELECT e.native_id FROM relations r JOIN entities e ON e.eid = r.from_eid
      WHERE r.rel = 'hosted_by' AND r.to_ref IN (SELECT value FROM json_each(?))`,
    touched,
  );
  const read = new Set([...touched.filter((id) => !isCatalogueEntry(id)), ...hosted]);
  const batches: IndexBatch[] = [];
  const changed = touched.filter(isCatalogueEntry);
  const found = read.size > 0 ? (await session.ids([...read])).batches : [];
  for (const batch of [...catalogue, ...found]) {
    if (batch.domain === 'elements' || (!batch.isWhole && !batch.entities)) {
      batches.push(batch);
      continue;
    }
    const stored = await storedEntities(store, file, batch);
    const listed = new Set(batch.subjects);
    const isKept = (id: string, entityClass: unknown) =>
      !batch.isWhole || listed.has(id) || batch.unlisted?.includes(String(entityClass));
    const deleted = [...stored].flatMap(([id, entity]) => (isKept(id, entity.class) ? [] : [id]));
    changed.push(
      ...deleted,
      ...(batch.entities ?? []).flatMap((entity) => (isOther(entity, stored) ? entity.id : [])),
    );
    batches.push(deleted.length > 0 ? { ...batch, deleted: [...(batch.deleted ?? []), ...deleted] } : batch);
  }
  const users = new Set(await neighboursOf(store, file, session, [...read, ...gone], batches));
  if (changed.length > 0) for (const sql of USERS) for (const id of await ids(sql, changed)) users.add(id);
  for (const { isWhole, prop_keys } of batches) {
    if (!isWhole || !prop_keys) continue;
    const existing = prop_keys.map(({ key }) => key);
    for (const id of await ids(WITH_DELETED_PROPERTIES, existing)) users.add(id);
  }
  const used = groupsAndTypesIn(batches);
  for (const sql of UNUSED) {
    const deleted = await ids(sql, [...read, ...gone], used);
    if (deleted.length > 0) batches.push({ domain: 'elements', deleted });
  }
  // Catalogue entries have just been read.
  return { batches, dependent: [...users].filter((id) => !read.has(id) && !isCatalogueEntry(id)) };
}

type Stored = ReadonlyMap<
  string,
  { readonly name: unknown; readonly version: unknown; readonly class: unknown }
>;

/** Whether a known entity has another name or version than in the index. */
function isOther({ id, name = null, version = null }: IndexEntity, stored: Stored): boolean {
  const known = stored.get(id);
  return known !== undefined && (known.name !== name || known.version !== version);
}

/** Returns the stored entities of a batch, or of its whole domain. */
async function storedEntities(
  store: Store,
  file: string,
  { domain, isWhole, subjects = [] }: IndexBatch,
): Promise<Stored> {
  const rows = await rowsOf(
    store,
    file,
    `SELECT native_id, name, version, class FROM entities WHERE (kind != 'other' OR class IS NOT NULL)
      AND ${isWhole ? 'domain = ?' : 'native_id IN (SELECT value FROM json_each(?))'}`,
    [isWhole ? domain : JSON.stringify(subjects)],
  );
  return new Map(
    rows.map(([id, name, version, entityClass]) => [String(id), { name, version, class: entityClass }]),
  );
}

/** Distance in metres in which a changed wall or room affects others. */
const REACH = 1;

/** Returns the elements beside changed ones, before or after the change. */
async function neighboursOf(
  store: Store,
  file: string,
  { neighbours }: IndexSession,
  ids: readonly string[],
  batches: readonly IndexBatch[],
): Promise<readonly string[]> {
  if (!neighbours) return [];
  const listed = JSON.stringify(ids);
  const before = await rowsOf(
    store,
    file,
    `SELECT e.category, minx, miny, maxx, maxy FROM entities e JOIN geometry USING (eid)
      WHERE minx IS NOT NULL AND e.native_id IN (SELECT value FROM json_each(?))`,
    [listed],
  );
  const categories = new Map(
    batches.flatMap(({ entities = [] }) => entities.map(({ id, category }) => [id, category])),
  );
  const now = batches.flatMap(({ geometry = [] }) =>
    geometry.flatMap(({ id, bbox }) =>
      bbox ? [[categories.get(id), bbox[0], bbox[1], bbox[3], bbox[4]] as const] : [],
    ),
  );
  const boxes = [...before, ...now].flatMap(([category, ...box]) =>
    neighbours.causes.has(String(category)) ? [box] : [],
  );
  if (boxes.length === 0) return [];
  const found = await rowsOf(
    store,
    file,
    `SELECT DISTINCT e.native_id FROM json_each(?) x
      JOIN bbox_rtree b ON b.maxx >= (x.value ->> 0) - ${REACH} AND b.maxy >= (x.value ->> 1) - ${REACH}
        AND b.minx <= (x.value ->> 2) + ${REACH} AND b.miny <= (x.value ->> 3) + ${REACH}
      JOIN entities e ON e.eid = b.eid
      WHERE e.category IN (SELECT value FROM json_each(?)) AND e.native_id NOT IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(boxes), JSON.stringify([...neighbours.affected]), listed],
  );
  return found.map(([id]) => String(id));
}

async function rowsOf(
  store: Store,
  file: string,
  sql: string,
  params: readonly unknown[],
): Promise<readonly (readonly unknown[])[]> {
  return (await store.query(file, { sql, params, maxRows: MAX_ROWS, timeoutMs: QUERY_MS })).rows;
}
