import { isRecord } from '../../../../shared/isRecord';
import type { IndexQuery } from '../../../modelIndex/store/calls';
import {
  buildEntityFilterQuery,
  comparedNumber,
  givenText,
  HAS_VALUE,
  isComparedAsNumber,
  ORDERS,
  parameterConditions,
} from './entityFilter';
import { ModelQueryError } from './findModel';

type Fields = Readonly<Record<string, unknown>>;

/** Queries for all names in the model, by kind of name. Levels and types can also be given by id. */
const LISTS = {
  kind: 'SELECT DISTINCT kind FROM entities',
  category: 'SELECT DISTINCT category FROM entities',
  class: 'SELECT DISTINCT class FROM entities',
  level: "SELECT name FROM entities WHERE kind = 'level' UNION SELECT level_ref FROM entities",
  type: "SELECT name FROM entities WHERE kind = 'type' OR native_id IN (SELECT type_ref FROM entities) UNION SELECT native_id FROM entities WHERE kind = 'type' UNION SELECT type_ref FROM entities",
  relation: 'SELECT DISTINCT rel FROM relations',
  parameter: 'SELECT key FROM prop_keys UNION SELECT name FROM prop_keys',
} as const;

type Named = keyof typeof LISTS;

const MAX_SUGGESTIONS = 20;

/** Number of elements whose parameters are suggested when no element has the requested one. */
const SAMPLED_ELEMENTS = 200;

/** Runs a query and returns the first column of its result. */
type ReadColumn = (query: IndexQuery) => Promise<readonly unknown[]>;

/**
 * Throws if a filter contains a name that doesn't exist in the model. A misspelled name would match nothing,
 * or everything with the operator `missing`.
 */
export async function checkNames(
  read: ReadColumn,
  filter: Fields,
  paramsOut: readonly string[],
): Promise<void> {
  const related = isRecord(filter.related) ? filter.related.rel : null;
  const parameters = [...parameterConditions(filter).map(({ param }) => param), ...paramsOut];
  const used: readonly (readonly [Named, unknown])[] = [
    ...(['kind', 'category', 'class', 'level', 'type'] as const).map((name) => [name, filter[name]] as const),
    ['relation', related],
    ...parameters.map((name) => ['parameter', name] as const),
  ];
  const lists = new Map<Named, readonly string[]>();
  for (const [what, given] of used) {
    const name = givenText(given);
    if (name === null) continue;
    const known =
      lists.get(what) ?? (await read({ sql: LISTS[what] })).flatMap((item) => givenText(item) ?? []);
    lists.set(what, known);
    const isKnown = known.includes(name) || (what === 'category' && known.includes(`OST_${name}`));
    if (!isKnown) {
      throw new ModelQueryError(`This model has no ${what} "${name}".${suggestion(name, known)}`);
    }
  }
}

/** Query for a text of a parameter that is a number, but can be read in two ways, such as "2.400". */
const IN_TWO_WAYS = `SELECT text FROM props WHERE num IS NULL AND length(text) <= 7
  AND text GLOB '[1-9]*[.,][0-9][0-9][0-9]' AND text NOT GLOB '*[^0-9.,]*'
  AND kid IN (SELECT kid FROM prop_keys WHERE key = ? OR name = ?) LIMIT 1`;

/**
 * Throws for comparisons that can't match anything: of a parameter that only other elements have, or of
 * numbers with a text. The empty result would look as if no element matched. Also throws if a number is compared
 * with texts that can be read in two ways.
 */
export async function checkComparisons(read: ReadColumn, filter: Fields): Promise<void> {
  for (const { param, op, value } of parameterConditions(filter)) {
    const name = givenText(param) ?? '';
    if (op === 'exists' || op === 'missing') continue;
    const having = (where: readonly Fields[], limit: number) =>
      buildEntityFilterQuery({ ...filter, where }, [], limit, 0);
    const others = having([], SAMPLED_ELEMENTS);
    if ((await read(having([{ param, op: 'exists' }], 1))).length === 0 && (await read(others)).length > 0) {
      const sql = `SELECT DISTINCT k.name FROM (${others.sql}) found
        JOIN entities e ON e.native_id IN (found.id, found.type)
        JOIN props p ON p.eid = e.eid AND ${HAS_VALUE} JOIN prop_keys k ON k.kid = p.kid`;
      const known = (await read({ sql, params: others.params })).flatMap((item) => givenText(item) ?? []);
      throw new ModelQueryError(
        `None of these elements has a value for "${name}".${suggestion(name, known)}`,
      );
    }
    if (op === 'contains') continue;
    if (!Number.isNaN(comparedNumber(value))) {
      const texts = isComparedAsNumber(op, value)
        ? await read({ sql: IN_TWO_WAYS, params: [name, name] })
        : [];
      if (texts.length === 0) continue;
      throw new ModelQueryError(
        `"${name}" has texts such as "${String(texts[0])}", in which the sign may separate decimals or thousands: select them with \`sql\`, and compare them yourself.`,
      );
    }
    // Many numbers also have a text, such as "36.5 cm". Such texts can be compared for equality, but not by
    // order.
    const sql = `SELECT 1 FROM props WHERE num IS NOT NULL ${ORDERS.has(String(op)) ? '' : 'AND text IS NULL'}
      AND kid IN (SELECT kid FROM prop_keys WHERE key = ? OR name = ?) LIMIT 1`;
    if ((await read({ sql, params: [name, name] })).length === 0) continue;
    throw new ModelQueryError(`"${name}" holds numbers: compare it with a number, not with "${value}".`);
  }
}

function suggestion(name: string, known: readonly string[]): string {
  const near = nearNames(name, known);
  const suggested = near.length > 0 || known.length > MAX_SUGGESTIONS ? near : known;
  const list = suggested.map((item) => `"${item}"`).join(', ');
  return near.length > 0 ? ` Near it: ${list}.` : list && ` There is ${list}.`;
}

/** Returns the known names that are similar to the given one, most similar first. */
function nearNames(name: string, known: readonly string[]): readonly string[] {
  const wanted = name.toLowerCase();
  const most = 1 + Math.floor(wanted.length / 4);
  return known
    .map((item) => {
      const other = item.toLowerCase();
      const isPart = other.includes(wanted) || (other.length > 2 && wanted.includes(other));
      return { item, apart: isPart ? Math.abs(other.length - wanted.length) / 100 : distance(wanted, other) };
    })
    .filter(({ apart }) => apart <= most)
    .sort((a, b) => a.apart - b.apart)
    .slice(0, MAX_SUGGESTIONS)
    .map(({ item }) => item);
}

/**
 * Returns the edit distance: the number of letters to change, insert or delete to turn one text into the
 * other.
 */
function distance(from: string, to: string): number {
  let last = Array.from({ length: to.length + 1 }, (_, place) => place);
  for (const [row, letter] of [...from].entries()) {
    const next = [row + 1];
    for (let place = 1; place <= to.length; place += 1) {
      const changed = (last[place - 1] ?? 0) + (to[place - 1] === letter ? 0 : 1);
      next.push(Math.min(changed, (last[place] ?? 0) + 1, (next[place - 1] ?? 0) + 1));
    }
    last = next;
  }
  return last[to.length] ?? 0;
}
