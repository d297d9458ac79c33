import { isRecord } from '../../../../shared/isRecord';
import { ModelQueryError } from './findModel';

type Fields = Readonly<Record<string, unknown>>;

export interface BuiltQuery {
  readonly sql: string;
  readonly params: readonly unknown[];
}

const FIELDS = [
  'kind',
  'category',
  'class',
  'level',
  'type',
  'name_contains',
  'ids',
  'where',
  'bbox',
  'related',
];
const CONDITION_FIELDS = ['param', 'op', 'value'];
const RELATED_FIELDS = ['rel', 'to'];
export const ORDERS: ReadonlySet<string> = new Set(['<', '<=', '>', '>=']);
const OPERATORS: ReadonlySet<string> = new Set(['=', '!=', ...ORDERS, 'contains', 'exists', 'missing']);
const MAX_IDS = 5000;

/**
 * Returns a single read-only statement, or throws. This check only provides helpful messages: the store uses
 * a read-only connection anyway.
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

/** Returns a trimmed text, or null if there is none. Ids may also be given as numbers. */
export const givenText = (value: unknown): string | null => {
  const text = typeof value === 'number' ? String(value) : value;
  return typeof text === 'string' && text.trim() !== '' ? text.trim() : null;
};

const CONTAINS = "LIKE ? ESCAPE '!'";

/** Returns the pattern with which `CONTAINS` finds a text inside another one. */
const partPattern = (text: string): string => `%${text.replace(/[!%_]/g, '!$&')}%`;

/** Returns a column with a parameter of the entity, or else of its type. */
function propertyColumn(key: string, index: number, params: unknown[]): string {
  params.push(key, key);
  const name = (key || `param_${index}`).replaceAll('"', '""');
  return `(SELECT COALESCE(p.text, p.num, p.ref) FROM props p JOIN prop_keys k ON k.kid = p.kid WHERE p.eid IN (e.eid, t.eid) AND (k.key = ? OR k.name = ?) ORDER BY p.eid = e.eid DESC LIMIT 1) AS "${name}"`;
}

/** Builds a query for the entities that match a filter, with the requested parameters as columns. */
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

function refuseUnknownFields(given: Fields, known: readonly string[], where: string): void {
  const other = Object.keys(given).find((name) => !known.includes(name));
  if (other === undefined) return;
  throw new ModelQueryError(`${where} has no field "${other}". Available fields: ${known.join(', ')}.`);
}

/** Returns a field of the filter that was passed beside the filter. */
export const misplacedField = (args: Fields): string | undefined =>
  FIELDS.find((name) => hasValue(args[name]));

export function conditionsOf(filter: Fields): readonly BuiltQuery[] {
  refuseUnknownFields(filter, FIELDS, '`filter`');
  const byText = (name: string, sql: string, values = (text: string): readonly unknown[] => [text]) => {
    const text = givenText(filter[name]);
    if (text !== null) return [{ sql, params: values(text) }];
    // Without the condition, the query would return all entities.
    if (hasValue(filter[name])) throw new ModelQueryError(`\`${name}\` is a single text.`);
    return [];
  };
  const twice = (text: string) => [text, text];
  return [
    ...byText('kind', 'e.kind = ?'),
    ...byText('category', '(e.category = ? OR e.category = ?)', (text) => [
      text,
      text.startsWith('OST_') ? text : `OST_${text}`,
    ]),
    ...typesCondition(filter),
    ...byText('class', 'e.class = ?'),
    ...byText('level', '(e.level_ref = ? OR l.name = ?)', twice),
    ...byText('type', '(e.type_ref = ? OR t.name = ?)', twice),
    ...byText('name_contains', `e.name ${CONTAINS}`, (text) => [partPattern(text)]),
    ...idsCondition(filter.ids),
    ...parameterConditions(filter).map(parameterCondition),
    ...boxCondition(filter.bbox),
    ...relatedCondition(filter.related),
  ];
}

/**
 * Leaves out types and families, which have the same category as their elements: a count of walls must not
 * include them.
 */
const typesCondition = ({ category, kind, ids }: Fields): readonly BuiltQuery[] =>
  givenText(category) === null || hasValue(kind) || hasValue(ids)
    ? []
    : [{ sql: "e.kind NOT IN ('type', 'family')", params: [] }];

function idsCondition(ids: unknown): readonly BuiltQuery[] {
  if (!Array.isArray(ids) || !hasValue(ids)) return [];
  if (ids.length > MAX_IDS) throw new ModelQueryError(`Pass at most ${MAX_IDS} \`ids\` at a time.`);
  const params = ids.map(String);
  return [{ sql: `e.native_id IN (${placesFor(params)})`, params }];
}

export const placesFor = (values: readonly unknown[]): string => values.map(() => '?').join(', ');

/**
 * Whether a field of the filter has a value. Some models fill in every field and leave the ones they don't
 * need empty, also inside lists and objects.
 */
export const hasValue = (value: unknown): boolean =>
  typeof value === 'object' && value !== null
    ? Object.values(value).some(hasValue)
    : String(value ?? '').trim() !== '';

export function parameterConditions({ where }: Fields): readonly Fields[] {
  if (!hasValue(where)) return [];
  if (Array.isArray(where) && where.every(isRecord)) {
    return where.filter(({ op: _, ...condition }) => hasValue(condition));
  }
  throw new ModelQueryError('`where` is a list of { param, op, value }.');
}

/**
 * Returns a numeric comparison. SQLite converts a text to a number only if the text is a number. It sorts any
 * other text after all numbers, so the second condition excludes those.
 */
const numericComparison = (operator: string): string =>
  `COALESCE(p.num, p.text) ${operator} CAST(? AS REAL) AND COALESCE(p.num, p.text) < CAST(9e999 AS REAL)`;

/** Returns the number that a value represents, also as text. NaN for any other text. */
export const comparedNumber = (value: unknown): number =>
  typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value ?? Number.NaN);

/** Whether an operator compares texts by the number that they contain. */
export const isComparedAsNumber = (op: unknown, value: unknown): boolean =>
  typeof value !== 'string' || ORDERS.has(String(op));

/** Condition that a parameter is filled in. Revit also returns the empty parameters of an element. */
export const HAS_VALUE = "(p.num IS NOT NULL OR p.ref IS NOT NULL OR p.text != '')";

/** Returns a condition on a parameter of the entity itself or of its type. */
function parameterCondition(condition: Fields): BuiltQuery {
  refuseUnknownFields(condition, CONDITION_FIELDS, 'An item of `where`');
  const name = givenText(condition.param);
  if (name === null) throw new ModelQueryError('An item of `where` needs a `param`.');
  const op = givenText(condition.op) ?? '=';
  if (!OPERATORS.has(op)) {
    throw new ModelQueryError(`Unknown operator "${op}". Available operators: ${[...OPERATORS].join(' ')}`);
  }
  const has = (comparison: string, ...values: readonly unknown[]): BuiltQuery => ({
    sql: `EXISTS (SELECT 1 FROM props p WHERE p.eid IN (e.eid, t.eid) AND p.kid IN (SELECT kid FROM prop_keys WHERE key = ? OR name = ?) AND ${comparison})`,
    params: [name, name, ...values],
  });
  const exists = has(HAS_VALUE);
  if (op === 'exists') return exists;
  if (op === 'missing') return { ...exists, sql: `NOT ${exists.sql}` };
  const { value } = condition;
  if (!hasValue(value)) {
    throw new ModelQueryError(`"${name}" is compared with nothing: use the op "missing" or "exists".`);
  }
  if (op === 'contains') return has(`p.text ${CONTAINS}`, partPattern(String(value)));
  // Booleans are stored as 1 and 0.
  const number = comparedNumber(value);
  if (Number.isNaN(number)) return has(`COALESCE(p.text, p.ref) ${op} ?`, value);
  if (isComparedAsNumber(op, value)) return has(numericComparison(op), number);
  // The mark "007" isn't equal to 7, but a width of 0.365 m may be given in quotes.
  const equal = "(COALESCE(p.text, p.ref, '') = ? OR COALESCE(p.num = ?, 0))";
  return has(op === '=' ? equal : `NOT ${equal}`, value, number);
}

function boxCondition(box: unknown): readonly BuiltQuery[] {
  if (!hasValue(box)) return [];
  if (!Array.isArray(box) || box.length !== 6 || !box.every(Number.isFinite)) {
    throw new ModelQueryError('`bbox` is a list of six numbers: minx, miny, minz, maxx, maxy, maxz.');
  }
  const [minX, minY, minZ, maxX, maxY, maxZ] = box;
  const overlaps = (table: string) =>
    ['x', 'y', 'z'].map((axis) => `${table}.max${axis} >= ? AND ${table}.min${axis} <= ?`).join(' AND ');
  // The tree stores rounded boxes, which are up to 1 m larger in models with survey coordinates.
  const sql = `e.eid IN (SELECT g.eid FROM bbox_rtree b JOIN geometry g ON g.eid = b.eid WHERE ${overlaps('b')} AND ${overlaps('g')})`;
  const limits = [minX, maxX, minY, maxY, minZ, maxZ];
  return [{ sql, params: [...limits, ...limits] }];
}

function relatedCondition(related: unknown): readonly BuiltQuery[] {
  if (!hasValue(related)) return [];
  if (!isRecord(related)) throw new ModelQueryError('`related` is { rel, to }.');
  refuseUnknownFields(related, RELATED_FIELDS, '`related`');
  const rel = givenText(related.rel);
  const to = givenText(related.to);
  if (rel === null && to !== null) throw new ModelQueryError('`related` needs a `rel`.');
  if (rel === null) return [];
  const found = 'EXISTS (SELECT 1 FROM relations r WHERE r.from_eid = e.eid AND r.rel = ?';
  return to === null
    ? [{ sql: `${found})`, params: [rel] }]
    : [{ sql: `${found} AND r.to_ref = ?)`, params: [rel, to] }];
}
