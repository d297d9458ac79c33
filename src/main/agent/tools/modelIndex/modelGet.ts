import type { IndexedModel } from '../../../modelIndex/modelIndex';
import { placesFor } from './entityFilter';
import {
  type IndexReading,
  idAsIndexed,
  MAX_BYTES,
  ModelQueryError,
  resolveIndexedModel,
  telling,
} from './findModel';
import { freshen, rowsToObjects, textsIn } from './indexTools';

type Row = Readonly<Record<string, unknown>>;
type Ask = (sql: string, values: readonly unknown[], maxRows?: number) => Promise<readonly Row[]>;

const MODEL_GET_INCLUDES = [
  'params',
  'type_params',
  'geometry',
  'shapes',
  'ports',
  'relations',
  'layers',
  'cells',
  'issues',
];
const MAX_ENTITIES = 200;
const MAX_ROWS = 10_000;
const MAX_PARAMETERS = 20_000;
const MAX_INCOMING = 5000;
const MAX_WARNINGS = 2000;
const MAX_CELLS = 2000;

/** Internal columns of the index, which are of no use to the agent. */
const INTERNAL = new Set(['eid', 'type_eid', 'domain', 'seq']);

/** Returns everything that an index contains about the given entities. */
export const modelGet = telling<'model' | 'ids' | 'include'>(async (args, { context }, { modelIndex }) => {
  const model = await resolveIndexedModel(modelIndex, context, args.model);
  const { freshness, incomplete } = await freshen(modelIndex, model);
  const wanted = textsIn(args.ids).map((id) => idAsIndexed(model, id));
  const ids = wanted.slice(0, MAX_ENTITIES);
  if (ids.length === 0) throw new ModelQueryError('Pass `ids`.');
  const include = textsIn(args.include);
  const unknown = include.find((part) => !MODEL_GET_INCLUDES.includes(part));
  if (unknown !== undefined) {
    throw new ModelQueryError(`\`include\` has no part "${unknown}": ${MODEL_GET_INCLUDES.join(', ')}.`);
  }
  const parts = new Set(include.length > 0 ? include : MODEL_GET_INCLUDES);

  const notes = new Set(incomplete ? [incomplete] : []);
  const ask = askOf(modelIndex, model, () => {
    notes.add('Some values were left out: pass fewer `ids`, or an `include`.');
  });
  const found = await ask(
    'SELECT e.*, t.eid AS type_eid FROM entities e LEFT JOIN entities t ON t.native_id = e.type_ref WHERE e.native_id IN (?)',
    ids,
    MAX_ENTITIES,
  );
  const read = await readParts(ask, ids, found, parts);
  const known = new Set(found.map(({ native_id }) => native_id));
  return {
    output: {
      model: model.path,
      freshness,
      entities: found.map((entity) => entityObject(entity, read)),
      missing: ids.filter((id) => !known.has(id)),
      ...(wanted.length > ids.length && { ids_left_out: wanted.slice(ids.length) }),
      ...(notes.size > 0 && { incomplete: [...notes].join(' ') }),
    },
  };
});

/**
 * Returns a function that runs a statement. "(?)" in the statement is replaced by the whole list of values.
 */
const askOf =
  (index: IndexReading, { file }: IndexedModel, onCut: () => void): Ask =>
  async (statement, values, maxRows = MAX_ROWS) => {
    if (values.length === 0) return [];
    const sql = statement.replace('(?)', `(${placesFor(values)})`);
    const found = await index.query(file, { sql, params: values, maxRows, maxBytes: MAX_BYTES });
    if (found.truncated && found.rows.length < maxRows) {
      throw new ModelQueryError('That is too much for one answer: pass fewer `ids`, or an `include`.');
    }
    if (found.truncated) onCut();
    return rowsToObjects(found);
  };

/** Returns the rows of an entity, without the column that identifies the entity. */
type Lookup = (entity: unknown) => readonly Row[];

function lookupBy(column: string, rows: readonly Row[]): Lookup {
  const groups = new Map<unknown, Row[]>();
  for (const { [column]: entity, ...row } of rows) {
    const group = groups.get(entity);
    if (group) group.push(row);
    else groups.set(entity, [row]);
  }
  return (entity) => groups.get(entity) ?? [];
}

interface Parts extends Readonly<Record<'geometry' | 'shapes' | 'ports' | 'links' | 'relations', Lookup>> {
  readonly params: ReadonlyMap<unknown, Row>;
  readonly typeParams: ReadonlyMap<unknown, Row>;
  readonly layers: Lookup;
  readonly cells: Lookup;
  /** Rows of relations that point to an entity. This lookup and `warnings` are keyed by the native id. */
  readonly incoming: Lookup;
  readonly warnings: Lookup;
}

async function readParts(
  ask: Ask,
  ids: readonly string[],
  entities: readonly Row[],
  wants: ReadonlySet<string>,
): Promise<Parts> {
  const eids = entities.map(({ eid }) => eid);
  const part = async (name: string, sql: string) =>
    lookupBy('eid', wants.has(name) ? await ask(sql, eids) : []);
  const ofTypes = new Set(entities.flatMap(({ type_eid }) => type_eid ?? []));
  return {
    params: await readEntityParams(ask, wants.has('params') ? eids : []),
    typeParams: await readEntityParams(ask, wants.has('type_params') ? [...ofTypes] : []),
    geometry: await part('geometry', 'SELECT * FROM geometry WHERE eid IN (?)'),
    shapes: await part(
      'shapes',
      'SELECT eid, domain, role, loop, points, edges FROM shapes WHERE eid IN (?) ORDER BY eid, role, loop',
    ),
    ports: await part('ports', 'SELECT * FROM ports WHERE eid IN (?) ORDER BY eid, port'),
    links: await part('ports', 'SELECT eid, port, other_ref, other_port FROM port_links WHERE eid IN (?)'),
    relations: await part(
      'relations',
      'SELECT from_eid AS eid, rel, to_ref AS "to", data FROM relations WHERE from_eid IN (?)',
    ),
    incoming: lookupBy(
      'target',
      await ask(
        'SELECT r.to_ref AS target, r.rel, e.native_id AS "from", e.kind, e.name FROM relations r JOIN entities e ON e.eid = r.from_eid WHERE r.to_ref IN (?)',
        wants.has('relations') ? ids : [],
        MAX_INCOMING,
      ),
    ),
    layers: await part(
      'layers',
      'SELECT eid, idx, function, material_ref, width FROM layers WHERE eid IN (?) ORDER BY eid, idx',
    ),
    cells: await part(
      'cells',
      'SELECT eid, section, row, col, text FROM cells WHERE eid IN (?) ORDER BY eid, section, row, col',
    ),
    warnings: lookupBy(
      'ref',
      await ask(
        'SELECT ir.ref, i.severity, i.text FROM issue_refs ir JOIN issues i ON i.iid = ir.iid WHERE ir.ref IN (?)',
        wants.has('issues') ? ids : [],
        MAX_WARNINGS,
      ),
    ),
  };
}

const IS_GUID = /^[\da-f-]{36}$/i;

/** Returns the parameters of entities by name, keyed by the `eid` of the entity. */
async function readEntityParams(ask: Ask, eids: readonly unknown[]): Promise<ReadonlyMap<unknown, Row>> {
  const rows = await ask(
    'SELECT p.eid, k.key, k.name, p.num, p.text, p.ref, k.unit FROM props p JOIN prop_keys k ON k.kid = p.kid WHERE p.eid IN (?) ORDER BY p.eid, k.name',
    eids,
    MAX_PARAMETERS,
  );
  const all = new Map<unknown, Record<string, unknown>>();
  for (const { eid, key, name, num, text, ref, unit } of rows) {
    const params = all.get(eid) ?? {};
    all.set(eid, params);
    const label = name && name !== key && !IS_GUID.test(String(key)) ? `${name} (${key})` : name || key;
    params[String(label)] = parameterValue({ num, text, ref, unit });
  }
  return all;
}

function parameterValue({ num, text, ref, unit }: Row): unknown {
  if (ref !== null) return { ref, text };
  if (num === null) return text;
  const isWritten = text === null || text === String(num);
  const measured = unit === null ? {} : { unit };
  if (!isWritten) return { value: num, ...measured, text };
  return unit === null ? num : { value: num, unit };
}

function entityObject(entity: Row, parts: Parts): Row {
  const { eid, type_eid, native_id } = entity;
  const columns = Object.entries(entity).flatMap(([name, value]) => {
    if (INTERNAL.has(name) || value === null || value === 0) return [];
    return [[name === 'native_id' ? 'id' : name, name === 'extra' ? parseJsonColumn(value) : value]];
  });
  const [geometry] = parts.geometry(eid).map((row) => decoded(withoutNulls(row), 'loc'));
  const links = parts.links(eid);
  const cells = parts.cells(eid);
  const lists = {
    shapes: parts.shapes(eid).map((shape) => decoded(withoutNulls(shape), 'points', 'edges')),
    ports: parts.ports(eid).map((port) => ({
      ...decoded(withoutNulls(port), 'extra'),
      connected_to: links
        .filter((link) => link.port === port.port)
        .map(({ other_ref, other_port }) => ({ id: other_ref, port: other_port })),
    })),
    relations: parts.relations(eid).map((relation) => decoded(withoutNulls(relation), 'data')),
    referenced_by: parts.incoming(native_id),
    layers: parts.layers(eid),
    cells: cells.slice(0, MAX_CELLS),
    warnings: parts.warnings(native_id),
  };
  const params = parts.params.get(eid);
  const typeParams = parts.typeParams.get(type_eid);
  return {
    ...Object.fromEntries(columns),
    ...(params && { params }),
    ...(typeParams && { type_params: typeParams }),
    ...(geometry && { geometry }),
    ...Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length > 0)),
    ...(cells.length > MAX_CELLS && { cells_left_out: cells.length - MAX_CELLS }),
  };
}

const withoutNulls = (row: Row): Row =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null));

const decoded = (row: Row, ...names: readonly string[]): Row =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, names.includes(name) ? parseJsonColumn(value) : value]),
  );

/** Parses a JSON text. Any other value is returned unchanged. */
function parseJsonColumn(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}
