import type { IndexBatch, IndexEntity, IndexGeometry } from '../batch';
import { DOMAIN_TABLES, type IndexDomain } from '../schema';
import type { IndexRows, SqlValue } from './IndexRows';

const SEARCH_BODY_MAX = 4000;

/** Statements that delete an entity's properties, geometry and search text, which belong to no domain. */
const OWN_ROWS = [
  'DELETE FROM props WHERE eid = ?',
  'DELETE FROM geometry WHERE eid = ?',
  'DELETE FROM bbox_rtree WHERE eid = ?',
  'DELETE FROM search WHERE rowid = ?',
];

/**
 * Statements that clear a table for an entity. Issues are missing here, because they belong to a whole
 * domain.
 */
const CLEAR_TABLE = {
  shapes: 'DELETE FROM shapes WHERE eid = ?',
  ports: 'DELETE FROM ports WHERE eid = ?',
  port_links: 'DELETE FROM port_links WHERE eid = ?',
  relations: 'DELETE FROM relations WHERE from_eid = ?',
  materials: 'DELETE FROM materials WHERE eid = ?',
  layers: 'DELETE FROM layers WHERE eid = ?',
  cells: 'DELETE FROM cells WHERE eid = ?',
};
const ALL_ROWS = [...OWN_ROWS, ...Object.values(CLEAR_TABLE)];

const ENTITY_COLUMNS = [
  'native_id',
  'unique_id',
  'ifc_guid',
  'kind',
  'category',
  'class',
  'name',
  'type_ref',
  'level_ref',
  'parent_ref',
  'owner_view_ref',
  'group_ref',
  'phase_created_ref',
  'phase_demolished_ref',
  'workset_ref',
  'design_option_ref',
  'flags',
  'extra',
  'version',
  'domain',
  'seq',
];
const INSERT_ENTITY = insertInto('entities', ENTITY_COLUMNS);
const UPDATE_ENTITY = `UPDATE entities SET ${ENTITY_COLUMNS.map((name) => `${name} = ?`).join(', ')} WHERE eid = ?`;

const KEY_COLUMNS = ['key', 'name', 'grp', 'spec', 'unit', 'storage', 'shared', 'project', 'extra'];
const UPSERT_KEY = `${insertInto('prop_keys', KEY_COLUMNS)} ON CONFLICT (key) DO UPDATE SET ${KEY_COLUMNS.slice(
  1,
)
  .map((name) => `${name} = excluded.${name}`)
  .join(', ')}`;

const PUT_PROP = replaceIn('props', ['eid', 'kid', 'num', 'text', 'ref', 'ro']);
const PUT_GEOMETRY = replaceIn('geometry', [
  'eid',
  'minx',
  'miny',
  'minz',
  'maxx',
  'maxy',
  'maxz',
  'loc_kind',
  'loc',
  'rotation',
  'length',
  'area',
  'volume',
  'elevation',
]);
const PUT_BOX = replaceIn('bbox_rtree', ['eid', 'minx', 'maxx', 'miny', 'maxy', 'minz', 'maxz']);
const PUT_SHAPE = replaceIn('shapes', ['eid', 'domain', 'role', 'loop', 'points', 'edges']);
const PUT_PORT = replaceIn('ports', [
  'eid',
  'port',
  'domain',
  'shape',
  'w',
  'h',
  'd',
  'ox',
  'oy',
  'oz',
  'dx',
  'dy',
  'dz',
  'flow',
  'system',
  'connected',
  'extra',
]);
const PUT_MATERIAL = replaceIn('materials', ['eid', 'material_ref', 'area', 'volume']);
const PUT_LAYER = replaceIn('layers', ['eid', 'idx', 'function', 'material_ref', 'width']);
const PUT_CELL = replaceIn('cells', ['eid', 'section', 'row', 'col', 'text']);

/** Writes a batch and returns the number of deleted entities. The order of the steps matters. */
export function writeBatch(rows: IndexRows, batch: IndexBatch, seq: number): number {
  const { domain } = batch;
  const eidFor = (id: string) => rows.eidFor(id, domain, seq);

  let deleted = 0;
  for (const id of batch.deleted ?? []) {
    const eid = rows.eidOf(id);
    if (eid === null) continue;
    for (const sql of ALL_ROWS) rows.run(sql, eid);
    rows.run('DELETE FROM entities WHERE eid = ?', eid);
    rows.forget(id);
    deleted += 1;
  }

  /** Entities that have no rows of their own, so nothing has to be deleted before writing them. */
  const clean = new Set<number>();
  clearSubjects(rows, batch, clean);
  const names = writeEntities(rows, batch, seq, clean);
  // Runs after the entities have been written, since most subjects then need no placeholder.
  for (const id of batch.subjects ?? []) eidFor(id);
  writeProps(rows, batch, eidFor, names, clean);
  for (const geometry of batch.geometry ?? []) writeGeometry(rows, eidFor(geometry.id), geometry);

  for (const { id, role, loop, points, edges } of batch.shapes ?? []) {
    rows.run(PUT_SHAPE, eidFor(id), domain, role, loop, JSON.stringify(points), json(edges));
  }
  writePorts(rows, batch, eidFor);
  for (const [id, rel, to, data] of batch.relations ?? []) {
    const sql = 'INSERT INTO relations (from_eid, rel, to_ref, domain, data) VALUES (?, ?, ?, ?, ?)';
    rows.run(sql, eidFor(id), rel, to, domain, json(data));
  }
  for (const [id, material, area, volume] of batch.materials ?? []) {
    // Programs report an area of 0 if they don't know the face that a material covers.
    rows.run(PUT_MATERIAL, eidFor(id), material, area || null, volume ?? null);
  }
  for (const [id, index, role, material, width] of batch.layers ?? []) {
    rows.run(PUT_LAYER, eidFor(id), index, role ?? null, material ?? null, width ?? null);
  }
  for (const [id, section, row, column, text] of batch.cells ?? []) {
    rows.run(PUT_CELL, eidFor(id), section, row, column, text);
  }
  if (batch.issues) writeIssues(rows, domain, batch.issues);
  return deleted;
}

function clearSubjects(rows: IndexRows, batch: IndexBatch, clean: Set<number>): void {
  const { domain, subjects = [], full } = batch;
  for (const id of subjects) {
    const eid = rows.eidOf(id);
    if (eid === null) continue;
    if (full) {
      for (const sql of ALL_ROWS) rows.run(sql, eid);
      clean.add(eid);
      continue;
    }
    for (const table of DOMAIN_TABLES[domain]) {
      // Several domains write to these two tables, so only the domain's own rows are deleted.
      if (table === 'shapes' || table === 'relations') {
        rows.run(`${CLEAR_TABLE[table]} AND domain = ?`, eid, domain);
      } else if (table !== 'issues') rows.run(CLEAR_TABLE[table], eid);
    }
  }
}

function writeEntities(
  rows: IndexRows,
  { domain, entities = [], full }: IndexBatch,
  seq: number,
  clean: Set<number>,
): ReadonlyMap<number, string> {
  const names = new Map<number, string>();
  for (const entity of entities) {
    const values = entityValues(entity, domain, seq);
    const known = rows.eidOf(entity.id);
    const eid = known ?? rows.run(INSERT_ENTITY, ...values);
    if (known === null) {
      rows.remember(entity.id, eid);
      clean.add(eid);
    } else {
      rows.run(UPDATE_ENTITY, ...values, eid);
      if (!full) {
        for (const sql of OWN_ROWS) rows.run(sql, eid);
        clean.add(eid);
      }
    }
    names.set(eid, entity.name ?? '');
  }
  return names;
}

function entityValues(entity: IndexEntity, domain: IndexDomain, seq: number): SqlValue[] {
  return [
    entity.id,
    entity.unique_id,
    entity.ifc_guid,
    entity.kind,
    entity.category,
    entity.class,
    entity.name,
    entity.type,
    entity.level,
    entity.parent,
    entity.owner_view,
    entity.group,
    entity.phase_created,
    entity.phase_demolished,
    entity.workset,
    entity.design_option,
    entity.flags ?? 0,
    json(entity.extra),
    entity.version,
    domain,
    seq,
  ].map((value) => value ?? null);
}

function writeProps(
  rows: IndexRows,
  batch: IndexBatch,
  eidFor: (id: string) => number,
  names: ReadonlyMap<number, string>,
  clean: ReadonlySet<number>,
): void {
  for (const key of batch.prop_keys ?? []) {
    const { name, group, spec, unit, storage, shared, project, extra } = key;
    const values = [name, group, spec, unit, storage].map((text) => text ?? null);
    rows.run(UPSERT_KEY, key.key, ...values, Number(shared ?? 0), Number(project ?? 0), json(extra));
  }
  // Users also search for numbers that they have entered as text.
  const texts = new Set(
    (batch.prop_keys ?? []).flatMap(({ key, storage }) => (storage === 'string' ? key : [])),
  );
  const bodies = new Map<number, string>();
  for (const [id, key, num, text, ref, ro] of batch.props ?? []) {
    const eid = eidFor(id);
    rows.run(PUT_PROP, eid, rows.kidFor(key), num ?? null, text ?? null, ref ?? null, Number(ro ?? 0));
    if (!text || (num != null && !texts.has(key)) || ref != null || !names.has(eid)) continue;
    const before = bodies.get(eid);
    if (before === undefined) bodies.set(eid, text);
    else if (before.length < SEARCH_BODY_MAX) bodies.set(eid, `${before} ${text}`);
  }
  for (const [eid, name] of names) {
    if (!clean.has(eid)) rows.run('DELETE FROM search WHERE rowid = ?', eid);
    const body = (bodies.get(eid) ?? '').slice(0, SEARCH_BODY_MAX);
    rows.run('INSERT INTO search (rowid, name, body) VALUES (?, ?, ?)', eid, name, body);
  }
}

function writeGeometry(rows: IndexRows, eid: number, geometry: IndexGeometry): void {
  const { loc, length, area, volume, elevation } = geometry;
  const box = validBox(geometry.bbox);
  const rotation = loc?.kind === 'point' ? loc.rotation : null;
  const sizes = [rotation, length, area, volume, elevation].map((size) => size ?? null);
  rows.run(PUT_GEOMETRY, eid, ...(box ?? NO_BOX), loc?.kind ?? null, json(loc), ...sizes);
  if (!box) return;
  const [minX, minY, minZ, maxX, maxY, maxZ] = box;
  rows.run(PUT_BOX, eid, minX, maxX, minY, maxY, minZ, maxZ);
}

type Box = readonly [number, number, number, number, number, number];
const NO_BOX = [null, null, null, null, null, null];

/** Returns null for an invalid box. The R-tree would refuse it, and the whole batch would fail. */
function validBox(box: readonly number[] | null | undefined): Box | null {
  const [minX = Number.NaN, minY = Number.NaN, minZ = Number.NaN, maxX, maxY, maxZ] = box ?? [];
  if (maxX === undefined || maxY === undefined || maxZ === undefined) return null;
  const isValid = minX <= maxX && minY <= maxY && minZ <= maxZ;
  return isValid ? [minX, minY, minZ, maxX, maxY, maxZ] : null;
}

function writePorts(rows: IndexRows, batch: IndexBatch, eidFor: (id: string) => number): void {
  for (const port of batch.ports ?? []) {
    const { id, domain, shape, w, h, d, origin, dir, flow, system, connected, extra } = port;
    const [ox, oy, oz] = origin ?? [];
    const [dx, dy, dz] = dir ?? [];
    const values = [domain, shape, w, h, d, ox, oy, oz, dx, dy, dz, flow, system].map(
      (value) => value ?? null,
    );
    const isConnected = connected == null ? null : Number(connected);
    // Converted to text here, because SQLite would store the number 1 as "1.0".
    rows.run(PUT_PORT, eidFor(id), String(port.port), ...values, isConnected, json(extra));
  }
  for (const [id, port, other, otherPort] of batch.port_links ?? []) {
    const sql = 'INSERT OR IGNORE INTO port_links (eid, port, other_ref, other_port) VALUES (?, ?, ?, ?)';
    rows.run(sql, eidFor(id), String(port), other, String(otherPort));
  }
}

function writeIssues(rows: IndexRows, domain: IndexDomain, issues: NonNullable<IndexBatch['issues']>): void {
  rows.run('DELETE FROM issue_refs WHERE iid IN (SELECT iid FROM issues WHERE domain = ?)', domain);
  rows.run('DELETE FROM issues WHERE domain = ?', domain);
  for (const { key, severity, text, ids, extra_ids } of issues) {
    const sql = 'INSERT INTO issues (domain, key, severity, text) VALUES (?, ?, ?, ?)';
    const iid = rows.run(sql, domain, key, severity ?? null, text);
    const refer = 'INSERT OR IGNORE INTO issue_refs (iid, ref, extra) VALUES (?, ?, ?)';
    for (const id of ids ?? []) rows.run(refer, iid, id, 0);
    for (const id of extra_ids ?? []) rows.run(refer, iid, id, 1);
  }
}

function json(value: unknown): string | null {
  return value == null ? null : JSON.stringify(value);
}

function insertInto(table: string, columns: readonly string[]): string {
  return `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
}

function replaceIn(table: string, columns: readonly string[]): string {
  return insertInto(table, columns).replace('INSERT', 'INSERT OR REPLACE');
}
