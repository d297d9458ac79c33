import type { AgentFunction } from '../../../shared/records/tools';
import { bullets, code, codeBlock, count, fileLink } from '../markdown';
import { Phrases } from '../Phrases';
import { type Turn, Unable } from '../Turn';
import type { Ability } from './ability';
import { chooseModel } from './chooseModel';
import { type Condition, countOnLayers } from './modelLayers';
import { findPlace, knownInRooms, type Place } from './modelPlaces';

// Longer phrases come first, because a name in a phrase matches all the remaining words.
const WHICH =
  'how many|which|what|count the|count all|list all the|list all|list the|list|show me all|show all';
const ALL = 'in all|in total|altogether';
const HERE = `${ALL}|in the model|in this model|in my model|in the building|in the house|in the project`;
const LACK = 'have no|have not got|are without|without|with no|lack';

const phrases = new Phrases(
  'ask [the|my] (model|index)',
  'ask [the|my] (model|index) : <sql...>',
  'search [in] [the|my] model for <words>',
  `(${WHICH}) {things} [are] [there] (on|in) [the] <place> (${LACK}) [a|an|any] <lacking>`,
  `(${WHICH}) {things} (${LACK}) [a|an|any] <lacking>`,
  `(${WHICH}) {things} (${ALL}) [are] [there]`,
  `(${WHICH}) {things} [${ALL}] [are] [there] (${HERE}) [${ALL}]`,
  `(${WHICH}) {things} [are] [there] (on|in) [the] <place> [${ALL}]`,
  `(${WHICH}) {things} [are] [there]`,
);

/** Categories in which Archicad and Revit store each kind of thing. */
const CATEGORIES: Readonly<Record<string, readonly string[]>> = {
  walls: ['Wall', 'OST_Walls'],
  doors: ['Door', 'OST_Doors'],
  windows: ['Window', 'OST_Windows'],
  rooms: ['Zone', 'OST_Rooms'],
  slabs: ['Slab', 'OST_Floors'],
  roofs: ['Roof', 'OST_Roofs'],
  columns: ['Column', 'OST_Columns', 'OST_StructuralColumns'],
  beams: ['Beam', 'OST_StructuralFraming'],
  stairs: ['Stair', 'OST_Stairs'],
  railings: ['Railing', 'OST_StairsRailing'],
  objects: ['Object', 'OST_Furniture', 'OST_GenericModel'],
};

/** Matches questions about things that a model contains, whatever else they say. */
const ASKS_FOR = new RegExp(`^(?:${WHICH})\\s(?:.*\\s)?(${Object.keys(CATEGORIES).join('|')})\\b`, 'is');

interface ModelWish {
  readonly things?: string;
  /** Name of a storey, a room or a model. */
  readonly place?: string;
  /** Name of a parameter that must have no value. */
  readonly lacking?: string;
  readonly words?: string;
  readonly sql?: string;
  /** Paths of the attached files, and of the models whose elements are attached. */
  readonly attached?: readonly string[];
}

type Row = Readonly<Record<string, unknown>>;

interface Freshness {
  readonly fresh: boolean;
}

export interface Found {
  readonly error?: string;
  readonly freshness?: Freshness;
  /** Warning that the index lacks a part of the model. */
  readonly incomplete?: string;
  readonly count?: number;
  readonly truncated?: boolean;
  readonly rows?: readonly Row[];
  readonly results?: readonly Row[];
}

export type AskIndex = (turn: Turn, tool: AgentFunction, args: object, detail: string) => Promise<Found>;

const MAX_LISTED = 40;
const MAX_HITS = 500;

export const askModel: Ability<ModelWish> = {
  id: 'ask-model',
  icon: 'ScanSearch',
  title: 'Ask the model',
  example: 'how many doors are in the model',

  understand({ text, files, models }) {
    const wish = phrases.match(text);
    if (!wish) return null;
    const things = wish.things?.toLowerCase();
    if (things !== undefined && !Object.hasOwn(CATEGORIES, things)) return null;
    const attached = [...files, ...models];
    return { ...wish, things, ...(attached.length > 0 && { attached }) };
  },

  explain({ text }) {
    const [things = ''] = ASKS_FOR.exec(text)?.slice(1) ?? [];
    if (things === '') return null;
    const name = things.toLowerCase();
    return `Without a language model, I can only count and list the ${name} of a model, a storey or a room, and those without a value. For example: How many ${name} are in the model?`;
  },

  async carryOut(given, turn) {
    const { model, app, place } = await chooseModel(turn, given);
    const isOpen = !given.things && !given.words && !given.sql;
    const wish = isOpen ? { ...given, words: await turn.ask('What should I look for in the model?') } : given;
    const link = fileLink(turn.workplace.nameOf(model), model);
    if (wish.words) {
      const args = { model, text: wish.words, limit: MAX_HITS };
      const found = await ask(turn, 'model_search', args, wish.words);
      const hits = found.results ?? [];
      const atLeast = hits.length === MAX_HITS ? 'at least ' : '';
      const lines = hits
        .slice(0, MAX_LISTED)
        .map((hit) => `${nameOf(hit)}: ${String(hit.match || hit.kind)}`);
      const head = `${code(wish.words)} was found in ${atLeast}${count(hits.length, 'element')} of ${link}`;
      return answer(lines.length > 0 ? `${head}:` : `${head}.`, bullets(lines), found);
    }
    if (wish.sql) {
      const found = await ask(turn, 'model_query', { model, sql: wish.sql }, wish.sql);
      const rows = (found.rows ?? []).slice(0, MAX_LISTED).map((row) => JSON.stringify(row));
      const more = found.truncated ? 'more than ' : '';
      return answer(
        `${link} returned ${more}${count(found.count ?? 0, 'row')}:`,
        codeBlock(rows.join('\n')),
        found,
      );
    }
    const { things = '', lacking } = wish;
    const without = await lackingCondition(turn, model, lacking);
    if (app === 'rhino') {
      const layers = { thing: things === 'objects' ? undefined : singular(things), place };
      const { head, body, found } = await countOnLayers(turn, model, layers, without, ask);
      return answer(`${head}${lacking ? ` without ${code(lacking)}` : ''}${body ? ':' : '.'}`, body, found);
    }
    const where = place === undefined ? undefined : await findPlace(turn, model, place, ask);
    return answerAboutThings(turn, model, wish, conditionOf(things, app), without, where);
  },
};

/**
 * Returns the condition that a parameter has no value. Throws if the model has no such parameter, which every
 * element would seem to lack.
 */
async function lackingCondition(turn: Turn, model: string, lacking: string | undefined): Promise<Condition> {
  if (lacking === undefined) return { sql: '', params: [] };
  const known = { model, sql: 'SELECT 1 FROM prop_keys WHERE name LIKE ? LIMIT 1', params: [lacking] };
  if ((await ask(turn, 'model_query', known, lacking)).rows?.length === 0) {
    // The tool refuses a name that the model doesn't have, and says which one was probably meant.
    const filter = { where: [{ param: lacking, op: 'exists' }] };
    await ask(turn, 'model_query', { model, filter, limit: 1 }, lacking);
  }
  const sql = `AND NOT EXISTS (SELECT 1 FROM props p JOIN prop_keys k ON k.kid = p.kid
    LEFT JOIN entities t ON t.native_id = e.type_ref
    WHERE p.eid IN (e.eid, t.eid) AND k.name LIKE ?
      AND (p.num IS NOT NULL OR p.ref IS NOT NULL OR p.text != ''))`;
  return { sql, params: [lacking] };
}

const singular = (things: string): string => things.replace(/s$/, '');

/** Returns the condition for a kind of thing. */
function conditionOf(things: string, app: string): Condition {
  // In Archicad, objects are a kind of element of their own. In Revit, everything in the model is an object.
  if (things === 'objects' && app === 'revit') return { sql: "e.kind = 'element'", params: [] };
  const params = CATEGORIES[things] ?? [];
  return { sql: `e.category IN (${params.map(() => '?').join(', ')}) AND e.kind != 'type'`, params };
}

async function answerAboutThings(
  turn: Turn,
  model: string,
  { things = '', lacking }: ModelWish,
  kind: Condition,
  without: Condition,
  place: Place | undefined,
): Promise<string> {
  const sql = [
    'SELECT e.native_id AS id, e.name, l.name AS level, count(*) OVER () AS total FROM entities e',
    'LEFT JOIN entities l ON l.native_id = e.level_ref',
    `WHERE ${kind.sql}`,
    ...(place ? [place.sql] : []),
    without.sql,
    'ORDER BY l.name, e.name',
  ].join('\n');
  const params = [...kind.params, ...(place?.ids ?? []), ...without.params];
  const found = await ask(turn, 'model_query', { model, sql, params, limit: MAX_LISTED }, things);
  const rows = found.rows ?? [];
  if (place?.isRoom && rows.length === 0) {
    const known = { model, sql: knownInRooms(kind.sql), params: kind.params };
    if ((await ask(turn, 'model_query', known, things)).rows?.length === 0) {
      throw new Unable(`The index only contains the storeys of ${things}, not their rooms.`);
    }
  }
  const note = lacking && rows.length > 0 ? await otherOwners(turn, model, things, lacking) : null;
  const where = [place?.name, lacking && `without ${code(lacking)}`].filter(Boolean).join(' ');
  const total = Number(rows[0]?.total ?? 0);
  const many = count(total, singular(things), things);
  const head = `${fileLink(turn.workplace.nameOf(model), model)} has ${many}${where && ` ${where}`}`;
  const lines = rows.map((row) => `${nameOf(row)}${row.level && !place ? `, ${row.level}` : ''}`);
  const more = total - lines.length;
  return answer(
    rows.length > 0 ? `${head}:` : `${head}.`,
    [bullets(lines), ...(more > 0 ? [`… and ${more} more.`] : []), ...(note ? [note] : [])].join('\n\n'),
    found,
  );
}

const OWNERS = `
  SELECT DISTINCT coalesce(e.category, o.category) AS category
  FROM props p JOIN prop_keys k ON k.kid = p.kid JOIN entities o ON o.eid = p.eid
  LEFT JOIN entities e ON o.kind = 'type' AND e.type_ref = o.native_id
  WHERE k.name LIKE ?`;

/**
 * Says which elements have a parameter if none of the things has it. In Revit, for example, only rooms have a
 * "Number", so all doors lack it.
 */
async function otherOwners(turn: Turn, model: string, things: string, param: string): Promise<string | null> {
  const found = await ask(turn, 'model_query', { model, sql: OWNERS, params: [param] }, param);
  const categories = (found.rows ?? []).flatMap(({ category }) => (category ? [String(category)] : []));
  if (things === 'objects' || categories.some((category) => CATEGORIES[things]?.includes(category)))
    return null;
  const names = new Set(categories.map(thingsIn));
  const others = names.size > 0 ? ` Only these have it: ${[...names].sort().join(', ')}.` : '';
  return `No ${singular(things)} has the parameter ${code(param)}.${others}`;
}

/** Returns the name for the elements of a category, such as "rooms" for "OST_Rooms". */
function thingsIn(category: string): string {
  const known = Object.keys(CATEGORIES).find((things) => CATEGORIES[things]?.includes(category));
  return (
    known ??
    category
      .replace(/^OST_/, '')
      .replace(/(?<=[a-z])(?=[A-Z])/g, ' ')
      .toLowerCase()
  );
}

const nameOf = ({ name, id }: Row): string => code(String(name ?? id));

const answer = (head: string, body: string, { freshness, incomplete }: Found): string =>
  [
    head,
    ...(body ? [body] : []),
    incomplete ??
      (freshness?.fresh
        ? 'This is the current state of the model.'
        : 'The index is older than the model, so some of this may have changed.'),
  ].join('\n\n');

/** Runs a tool of the index. If it refuses the request, the turn ends with the reason. */
const ask: AskIndex = async (turn, tool, args, detail) => {
  const found = await turn.use<Found>(tool, args, { purpose: 'ask the model', detail });
  if (found.error) throw new Unable(found.error);
  return found;
};
