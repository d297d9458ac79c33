import { isRecord } from '../../../../shared/isRecord';
import { ModelQueryError } from './findModel';

type Fields = Readonly<Record<string, unknown>>;

export interface BuiltQuery {
  readonly sql: string;
  readonly params: readonly unknown[];
}

const COMPARISON_OPERATORS: ReadonlySet<unknown> = new Set(['=', '!=', '<', '<=', '>', '>=']);
const MOST_IDS = 5000;

/**
 * Whether it is one statement that reads. Only a first look, for an answer that helps: the store reads on a
 * connection that can't write.
 */
export function readOnlySqlGuard(given: string): string {
  const sql = given.trim().replace(/;\s*$/, '');
  if (!/^\s*(--[^\n]*\n\s*|\/\*[\s\S]*?\*\/\s*)*(select|with|explain)\b/i.test(sql)) {
    throw new ModelQueryError('Only one read-only statement (SELECT / WITH) is allowed.');
  }
  if (/;\s*\S/.test(sql.replace(/'(?:[^']|'')*'/g, "''"))) {
    throw new ModelQueryError('Only one statement per call.');
  }
  return sql;
}

const textOf = (value: unknown): string | null =>
  typeof value === 'string' && value.trim() !== '' ? value.trim() : null;

/** A parameter of the entity, or else of its type, as a column. */
export function propertyColumn(key: string, index: number, params: unknown[]): string {
  params.push(key, key);
  const name = (key || `param_${index}`).replaceAll('"', '""');
  return `(SELECT COALESCE(p.text, p.num, p.ref) FROM props p JOIN prop_keys k ON k.kid = p.kid WHERE p.eid IN (e.eid, t.eid) AND (k.key = ? OR k.name = ?) ORDER BY p.eid = e.eid DESC LIMIT 1) AS "${name}"`;
}

/** Entities that fit a filter, with the parameters that are asked for. */
export function buildEntityFilterQuery(
  filter: Fields,
  paramsOut: readonly string[],
  limit: number,
  offset: number,
): BuiltQuery {
  const params: unknown[] = [];
  const columns = paramsOut.map((name, index) => propertyColumn(name, index, params));
  const conditions = conditionsOf(filter);
  const common =
    'SELECT e.native_id AS id, e.kind, e.category, e.class, e.name, e.type_ref AS type, t.name AS type_name, e.level_ref AS level, l.name AS level_name';
  const sql = [
    [common, ...columns].join(', '),
    'FROM entities e',
    'LEFT JOIN entities t ON t.native_id = e.type_ref',
    'LEFT JOIN entities l ON l.native_id = e.level_ref',
    "WHERE (e.kind != 'other' OR e.class IS NOT NULL)",
    ...conditions.map((condition) => `  AND ${condition.sql}`),
    'ORDER BY e.eid',
    'LIMIT ? OFFSET ?',
  ].join('\n');
  return { sql, params: [...params, ...conditions.flatMap((condition) => condition.params), limit, offset] };
}

function conditionsOf(filter: Fields): readonly BuiltQuery[] {
  const byText = (name: string, sql: string, values = (text: string): readonly unknown[] => [text]) => {
    const text = textOf(filter[name]);
    return text === null ? [] : [{ sql, params: values(text) }];
  };
  const twice = (text: string) => [text, text];
  return [
    ...byText('kind', 'e.kind = ?'),
    ...byText('category', '(e.category = ? OR e.category = ?)', (text) => [
      text,
      text.startsWith('OST_') ? text : `OST_${text}`,
    ]),
    ...byText('class', 'e.class = ?'),
    ...byText('level', '(e.level_ref = ? OR l.name = ?)', twice),
    ...byText('type', '(e.type_ref = ? OR t.name = ?)', twice),
    ...byText('name_contains', "e.name LIKE '%' || ? || '%'"),
    ...idsCondition(filter.ids),
    ...(Array.isArray(filter.where) ? filter.where.filter(isRecord).flatMap(parameterCondition) : []),
    ...boxCondition(filter.bbox),
    ...relatedCondition(filter.related),
  ];
}

function idsCondition(ids: unknown): readonly BuiltQuery[] {
  if (!Array.isArray(ids) || ids.length === 0) return [];
  const params = ids.slice(0, MOST_IDS).map(String);
  return [{ sql: `e.native_id IN (${placesFor(params)})`, params }];
}

export const placesFor = (values: readonly unknown[]): string => values.map(() => '?').join(', ');

/** On the entity itself or on its type. */
function parameterCondition({ param, op, value: given = null }: Fields): readonly BuiltQuery[] {
  // Kept as 1 and 0.
  const value = typeof given === 'boolean' ? Number(given) : given;
  const name = textOf(param);
  if (name === null) return [];
  const has = (comparison = '') =>
    `EXISTS (SELECT 1 FROM props p WHERE p.eid IN (e.eid, t.eid) AND p.kid IN (SELECT kid FROM prop_keys WHERE key = ? OR name = ?)${comparison})`;
  const key = [name, name];
  if (op === 'exists') return [{ sql: has(), params: key }];
  if (op === 'missing') return [{ sql: `NOT ${has()}`, params: key }];
  const operator = COMPARISON_OPERATORS.has(op) ? String(op) : '=';
  const comparison =
    op === 'contains'
      ? "p.text LIKE '%' || ? || '%'"
      : `${typeof value === 'number' ? 'p.num' : 'COALESCE(p.text, p.ref)'} ${operator} ?`;
  return [{ sql: has(` AND ${comparison}`), params: [...key, value] }];
}

function boxCondition(box: unknown): readonly BuiltQuery[] {
  if (!Array.isArray(box) || box.length !== 6 || !box.every(Number.isFinite)) return [];
  const [minX, minY, minZ, maxX, maxY, maxZ] = box;
  const sql =
    'e.eid IN (SELECT eid FROM bbox_rtree WHERE maxx >= ? AND minx <= ? AND maxy >= ? AND miny <= ? AND maxz >= ? AND minz <= ?)';
  return [{ sql, params: [minX, maxX, minY, maxY, minZ, maxZ] }];
}

function relatedCondition(related: unknown): readonly BuiltQuery[] {
  if (!isRecord(related)) return [];
  const [rel, to] = [textOf(related.rel), textOf(related.to)];
  if (rel === null) return [];
  const found = 'EXISTS (SELECT 1 FROM relations r WHERE r.from_eid = e.eid AND r.rel = ?';
  return to === null
    ? [{ sql: `${found})`, params: [rel] }]
    : [{ sql: `${found} AND r.to_ref = ?)`, params: [rel, to] }];
}
