import { isRecord } from '../../../../shared/isRecord';
import type { IndexedModel } from '../../../modelIndex/modelIndex';
import { MODEL_INDEX_SCHEMA_TEXT } from '../../../modelIndex/schemaText';
import type { IndexQuery, IndexQueryResult } from '../../../modelIndex/store/calls';
import type { ToolPayload } from '../toolCall';
import {
  buildEntityFilterQuery,
  conditionsOf,
  givenText,
  hasValue,
  misplacedField,
  parameterConditions,
  placesFor,
  readOnlySqlGuard,
} from './entityFilter';
import { checkComparisons, checkNames } from './filterNames';
import {
  INDEXING_OFF_NOTE,
  type IndexReading,
  idAsIndexed,
  MAX_BYTES,
  ModelQueryError,
  projectModelsOf,
  resolveIndexedModel,
  telling,
} from './findModel';

type Row = Readonly<Record<string, unknown>>;

const MAX_KINDS = 50;
const MAX_COLUMNS = 30;
const MAX_NAMES = 100_000;

export function rowsToObjects({ columns, rows }: Pick<IndexQueryResult, 'columns' | 'rows'>): readonly Row[] {
  const names = distinctNames(columns);
  return rows.map((row) => Object.fromEntries(names.map((name, place) => [name, row[place]])));
}

/** Numbers repeated names, such as "name" and "name_2", because an object can have each name only once. */
function distinctNames(columns: readonly string[]): readonly string[] {
  const used = new Set<string>();
  return columns.map((column) => {
    let name = column;
    for (let number = 2; used.has(name) || (name !== column && columns.includes(name)); number += 1) {
      name = `${column}_${number}`;
    }
    used.add(name);
    return name;
  });
}

/**
 * Converts a value to a whole number from 1 to `most`. Returns `usual` for 0 and for anything that isn't a
 * number.
 */
function capOf(value: unknown, usual: number, most: number): number {
  const number = Math.trunc(Number(value)) || usual;
  return Math.min(Math.max(number, 1), most);
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Returns the project's models with the state of their indexes, and the tables of an index. */
export const modelIndexStatus = telling(async (_args, { context }, { modelIndex }) => {
  const models = await projectModelsOf(modelIndex, context, true);
  const projectId = context.project_id ?? '';
  if (models.length === 0 && (await modelIndex.projectIndexingOff(projectId))) {
    const found = await modelIndex.findModels(projectId);
    return { output: { models: [], indexing: 'off', note: INDEXING_OFF_NOTE, found } };
  }
  const described = await Promise.all(models.map((model) => describe(modelIndex, model)));
  return { output: { models: described, tables: MODEL_INDEX_SCHEMA_TEXT } };
});

async function describe(index: IndexReading, model: IndexedModel): Promise<Row> {
  const { path, status, file } = model;
  const { app, state, skipped, usable, revision, indexedAt, stage, error, done, total } = status;
  const known = {
    model: path,
    app,
    state,
    usable,
    revision,
    index_file: file,
    indexed_at: indexedAt,
    ...(skipped && { skipped }),
    ...(stage && { stage }),
    ...(error && { error }),
    ...(state === 'building' && { progress: { done, total } }),
  };
  if (!usable) return known;
  try {
    const current = await freshen(index, model);
    const sql = 'SELECT kind, count(*) AS n FROM entities GROUP BY kind ORDER BY n DESC';
    const { rows } = await index.query(file, { sql, maxRows: MAX_KINDS });
    return { ...known, ...current, entities: Object.fromEntries(rows) };
  } catch (failure) {
    return { ...known, error: messageOf(failure) };
  }
}

/**
 * Updates the index before an answer. Returns how current the index is, and a warning if it lacks a part of
 * the model. Throws if the model no longer exists.
 */
export async function freshen(
  index: IndexReading,
  { projectId, path }: IndexedModel,
): Promise<{ readonly freshness: object; readonly incomplete?: string }> {
  const { incomplete, isGone, ...freshness } = await index.ensureFresh(projectId, path);
  if (isGone) {
    const models = (await projectModelsOf(index, { project_id: projectId }, true)).map((model) => model.path);
    const others = models.filter((other) => other !== path).join(', ') || 'none';
    throw new ModelQueryError(`${path} was renamed, moved or deleted. Models: ${others}`);
  }
  return { freshness, ...(incomplete && { incomplete }) };
}

type QueryArgument = 'model' | 'sql' | 'params' | 'filter' | 'params_out' | 'limit' | 'offset';

/** Returns entities that match a filter, or the result of the agent's own SQL statement. */
export const modelQuery = telling<QueryArgument>(async (args, { context }, { modelIndex }) => {
  const model = await resolveIndexedModel(modelIndex, context, args.model);
  const current = await freshen(modelIndex, model);
  const maxRows = capOf(args.limit, 200, 2000);
  const ask = (query: IndexQuery) => queryOr('SQL error', modelIndex, model, query);
  const own = typeof args.sql === 'string' && args.sql.trim() !== '' ? readOnlySqlGuard(args.sql) : null;
  let query: IndexQuery;
  let units: Row = {};
  /** Query for the number of all matching entities. */
  let countAll: IndexQuery | null = null;
  if (own) {
    refuseBesideSql(own, args);
    query = { sql: own, params: Array.isArray(args.params) ? args.params : [] };
  } else {
    const filter = filterAsIndexed(model, filterIn(args));
    const paramsOut = textsIn(args.params_out);
    if (paramsOut.length > MAX_COLUMNS) {
      throw new ModelQueryError(`Pass at most ${MAX_COLUMNS} \`params_out\` at a time.`);
    }
    // Queries one more row than is returned, to find out whether there are more.
    const limit = maxRows + 1;
    const offset = Math.max(0, Math.trunc(Number(args.offset)) || 0);
    query = buildEntityFilterQuery(filter, paramsOut, limit, offset);
    const read = async (asked: IndexQuery) =>
      (await ask({ maxRows: MAX_NAMES, ...asked })).rows.map(([name]) => name);
    await checkNames(read, filter, paramsOut);
    await checkComparisons(read, filter);
    const all = buildEntityFilterQuery(filter, [], -1, 0);
    countAll = { ...all, sql: `SELECT count(*) FROM (${all.sql})` };
    units = Object.fromEntries((await ask(unitsQuery(filter))).rows);
  }
  const found = await ask({ ...query, maxRows, maxBytes: MAX_BYTES });
  const rows = rowsToObjects(found);
  if (found.truncated && rows.length === 0) {
    throw new ModelQueryError('The first row alone is too much for one answer: select less of it.');
  }
  const total = found.truncated && countAll ? (await ask(countAll)).rows[0]?.[0] : undefined;
  return {
    output: {
      model: model.path,
      ...current,
      count: rows.length,
      truncated: found.truncated,
      ...(total !== undefined && { total }),
      ...(Object.keys(units).length > 0 && { compared_in: units }),
      rows,
      ...(own === null && { sql: query.sql }),
    },
  };
});

/** Throws for arguments that have no effect on the agent's own statement. */
function refuseBesideSql(sql: string, { filter, offset }: ToolPayload<QueryArgument>): void {
  if (isRecord(filter) && conditionsOf(filter).length > 0) {
    throw new ModelQueryError('Pass `sql` or `filter`, not both.');
  }
  if (Number(offset) > 0 && !/\boffset\b/i.test(sql)) {
    throw new ModelQueryError('With `sql`, write OFFSET in the statement.');
  }
}

/**
 * Returns a query for the units of the parameters that a filter compares. A width of 365 mm is stored as
 * 0.365 m, so a comparison in millimetres would match nothing.
 */
function unitsQuery(filter: Row): IndexQuery {
  const names = parameterConditions(filter).map(({ param }) => givenText(param));
  const marks = placesFor(names);
  return {
    sql: `SELECT COALESCE(name, key), unit FROM prop_keys WHERE unit IS NOT NULL AND (key IN (${marks}) OR name IN (${marks}))`,
    params: [...names, ...names],
  };
}

/** Returns the filter of a query. Throws if it can't be read, because the query would return all entities. */
function filterIn({ filter, ...args }: ToolPayload): Row {
  const misplaced = misplacedField(args);
  if (misplaced !== undefined) throw new ModelQueryError(`Pass \`${misplaced}\` in \`filter\`.`);
  if (isRecord(filter)) return filter;
  if (hasValue(filter)) throw new ModelQueryError('`filter` is an object, such as { "category": "Walls" }.');
  return {};
}

function filterAsIndexed(model: IndexedModel, filter: Row): Row {
  const indexed = (id: unknown) => (typeof id === 'string' ? idAsIndexed(model, id) : id);
  const { ids, related, level, type } = filter;
  return {
    ...filter,
    ids: hasValue(ids) ? [ids].flat().map(indexed) : [],
    level: indexed(level),
    type: indexed(type),
    related: isRecord(related) ? { ...related, to: indexed(related.to) } : related,
  };
}

/** Returns the texts of a list. A single text or number is treated as a list with one item. */
export function textsIn(given: unknown): readonly string[] {
  const list: readonly unknown[] = Array.isArray(given) ? given : [givenText(given)];
  return list.map((item) => String(item ?? '').trim()).filter((text) => text !== '');
}

/** Runs a query. Errors are reported to the agent, which may have written the statement. */
async function queryOr(
  what: string,
  index: IndexReading,
  { file }: IndexedModel,
  query: IndexQuery,
): Promise<IndexQueryResult> {
  try {
    return await index.query(file, query);
  } catch (error) {
    throw new ModelQueryError(`${what}: ${messageOf(error)}`);
  }
}

/**
 * Searches entities by the words in their names and values. Whole words come first, followed by words that
 * contain the requested ones.
 */
export const modelSearch = telling(async (args, { context }, { modelIndex }) => {
  const model = await resolveIndexedModel(modelIndex, context, args.model);
  const current = await freshen(modelIndex, model);
  const text = typeof args.text === 'string' ? args.text.trim() : '';
  if (text === '') throw new ModelQueryError('Pass `text`.');
  const maxRows = capOf(args.limit, 50, 500);
  const kind = givenText(args.kind);
  const ask = (query: IndexQuery) => queryOr('Search error', modelIndex, model, query);
  const read = async (query: IndexQuery) =>
    (await ask({ maxRows: MAX_NAMES, ...query })).rows.map(([name]) => name);
  await checkNames(read, { kind }, []);
  const sql = [
    "SELECT e.native_id AS id, e.kind, e.category, e.name, snippet(search, 1, '[', ']', '…', 10) AS match",
    'FROM search JOIN entities e ON e.eid = search.rowid',
    `WHERE search MATCH ?${kind ? ' AND e.kind = ?' : ''}`,
    'ORDER BY rank LIMIT ?',
  ].join('\n');
  const search = async (words: string, limit: number) => {
    // Queries one more row than is returned, to find out whether there are more.
    const params = [words, ...(kind ? [kind] : []), limit + 1];
    return rowsToObjects(await ask({ sql, params, maxRows: limit + 1 }));
  };
  const whole = await search(text, maxRows).catch((error: unknown) =>
    // A text that isn't a valid full-text query is searched literally.
    search(quoted(text), maxRows).catch(() => {
      throw error;
    }),
  );
  const parts = whole.length > maxRows ? null : await queryForParts(text, read);
  const known = new Set(whole.map(({ id }) => id));
  const further = parts === null ? [] : await search(parts, maxRows + whole.length);
  const found = [...whole, ...further.filter(({ id }) => !known.has(id))];
  const results = found.slice(0, maxRows);
  const truncated = found.length > maxRows;
  return { output: { model: model.path, ...current, count: results.length, truncated, results } };
});

const quoted = (text: string): string => `"${text.replaceAll('"', '""')}"`;

const MAX_WORDS = 500;

/**
 * Returns a full-text query for the model's words that contain each of the given words or its singular. Null
 * if there are none, or if the text has operators.
 */
async function queryForParts(
  text: string,
  read: (query: IndexQuery) => Promise<readonly unknown[]>,
): Promise<string | null> {
  const words = text.split(/\s+/);
  if (words.some((word) => /^(AND|OR|NOT|NEAR)$/.test(word) || !/^[\p{L}\p{N}\p{M}]+$/u.test(word)))
    return null;
  const groups: string[] = [];
  for (const word of words) {
    // The words of the index have neither capitals nor accents, but some have the Turkish "ı", whose capital is "I".
    const part = word
      .toLowerCase()
      .normalize('NFD')
      .replace(/\p{M}/gu, '')
      .replaceAll('ı', 'i')
      .replace(/(?<=\p{L}{3})(?<!s)s$/u, '');
    // Nearly every word contains some short text such as "1".
    const plain = "replace(term, 'ı', 'i')";
    const isMatch = part.length < 3 ? `${plain} = ?` : `instr(${plain}, ?) > 0`;
    const sql = `SELECT term FROM search_words WHERE ${isMatch} ORDER BY length(term) LIMIT ?`;
    const found = await read({ sql, params: [part, MAX_WORDS] });
    if (found.length === 0) return null;
    groups.push(`(${found.map((term) => quoted(String(term))).join(' OR ')})`);
  }
  return groups.join(' AND ');
}
