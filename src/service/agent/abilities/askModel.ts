import { projectProgram } from '../../../shared/cad/programs';
import { foldedText } from '../../../shared/foldedText';
import type { ModelIndexState } from '../../../shared/records/models';
import type { AgentFunction } from '../../../shared/records/tools';
import { bullets, code, codeBlock, count } from '../markdown';
import { HOW_TO_INDEX, offerIndex } from '../offerIndex';
import { looksLikeFile, Phrases } from '../Phrases';
import { type Turn, Unable } from '../Turn';
import type { Ability } from './ability';
import { type Condition, countOnLayers } from './modelLayers';
import { findPlace, knownInRooms, type Place } from './modelPlaces';

// Longer phrases come first, because a name in a phrase matches all the remaining words.
const WHICH =
  'how many|which|what|count the|count all|list all the|list all|list the|list|show me all|show all';
const HERE = 'in the model|in this model|in my model|in the building|in the house|in the project';
const LACK = 'have no|have not got|are without|without|with no|lack';

const phrases = new Phrases(
  'ask [the|my] (model|index)',
  'ask [the|my] (model|index) : <sql...>',
  'search [in] [the|my] model for <words>',
  `(${WHICH}) <things> [are] [there] (on|in) [the] [level|room] <place> (${LACK}) [a|an|any] <lacking>`,
  `(${WHICH}) <things> (${LACK}) [a|an|any] <lacking>`,
  `(${WHICH}) <things> [are] [there] (${HERE})`,
  `(${WHICH}) <things> [are] [there] (on|in) [the] [level|room] <place>`,
  `(${WHICH}) <things> [are] [there]`,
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

interface ModelWish {
  readonly things?: string;
  /** Name of a storey, a room or a model. */
  readonly place?: string;
  /** Name of a parameter that must have no value. */
  readonly lacking?: string;
  readonly words?: string;
  readonly sql?: string;
}

type Row = Readonly<Record<string, unknown>>;

interface Freshness {
  readonly fresh: boolean;
}

interface ToolError {
  readonly error?: string;
}

interface IndexedModel {
  readonly model: string;
  /** Program that the model belongs to. */
  readonly app: string;
  readonly usable: boolean;
  readonly state: ModelIndexState;
  /** Whether the user chose to continue without an index of this model. */
  readonly skipped?: boolean;
  readonly stage?: string;
  /** Reason why the model can't be indexed now. */
  readonly error?: string;
}

interface IndexStatus extends ToolError {
  readonly indexing?: 'off';
  readonly models?: readonly IndexedModel[];
}

export interface Found extends ToolError {
  readonly freshness?: Freshness;
  /** Warning that the index lacks a part of the model. */
  readonly incomplete?: string;
  readonly count?: number;
  readonly truncated?: boolean;
  readonly rows?: readonly Row[];
  readonly results?: readonly Row[];
}

export type AskIndex = (turn: Turn, tool: AgentFunction, args: object, detail: string) => Promise<Found>;

const IN_PROGRESS: ReadonlySet<ModelIndexState> = new Set(['queued', 'building', 'syncing']);
const MAX_LISTED = 40;
const MAX_HITS = 500;

export const askModel: Ability<ModelWish> = {
  id: 'ask-model',
  icon: 'ScanSearch',
  title: 'Ask the model',
  example: 'how many doors are in the model',

  understand({ text }) {
    const wish = phrases.match(text);
    if (!wish) return null;
    const things = wish.things?.toLowerCase();
    return things === undefined || Object.hasOwn(CATEGORIES, things) ? { ...wish, things } : null;
  },

  async carryOut(given, turn) {
    const { model, app, place } = await chooseModel(turn, given.place);
    const isOpen = !given.things && !given.words && !given.sql;
    const wish = isOpen ? { ...given, words: await turn.ask('What should I look for in the model?') } : given;
    const name = code(turn.workplace.fileNameOf(model));
    if (wish.words) {
      const args = { model, text: wish.words, limit: MAX_HITS };
      const found = await ask(turn, 'model_search', args, wish.words);
      const hits = found.results ?? [];
      const atLeast = hits.length === MAX_HITS ? 'at least ' : '';
      const lines = hits
        .slice(0, MAX_LISTED)
        .map((hit) => `${nameOf(hit)}: ${String(hit.match || hit.kind)}`);
      const head = `${code(wish.words)} was found in ${atLeast}${count(hits.length, 'element')} of ${name}`;
      return answer(lines.length > 0 ? `${head}:` : `${head}.`, bullets(lines), found);
    }
    if (wish.sql) {
      const found = await ask(turn, 'model_query', { model, sql: wish.sql }, wish.sql);
      const rows = (found.rows ?? []).slice(0, MAX_LISTED).map((row) => JSON.stringify(row));
      const more = found.truncated ? 'more than ' : '';
      return answer(
        `${name} returned ${more}${count(found.count ?? 0, 'row')}:`,
        codeBlock(rows.join('\n')),
        found,
      );
    }
    const { things = '', lacking } = wish;
    const without = await lackingCondition(turn, model, lacking);
    if (app === 'rhino') {
      const words = [...(things === 'objects' ? [] : [singular(things)]), ...(place ? [place] : [])];
      const { head, body, found } = await countOnLayers(turn, model, words, without, ask);
      return answer(`${head}${lacking ? ` without ${code(lacking)}` : ''}${body ? ':' : '.'}`, body, found);
    }
    const where = place === undefined ? undefined : await findPlace(turn, model, place, ask);
    return answerAboutThings(turn, model, wish, without, where);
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

async function answerAboutThings(
  turn: Turn,
  model: string,
  { things = '', lacking }: ModelWish,
  without: Condition,
  place: Place | undefined,
): Promise<string> {
  const categories = CATEGORIES[things] ?? [];
  const marks = categories.map(() => '?').join(', ');
  const sql = [
    'SELECT e.native_id AS id, e.name, l.name AS level, count(*) OVER () AS total FROM entities e',
    'LEFT JOIN entities l ON l.native_id = e.level_ref',
    `WHERE e.category IN (${marks}) AND e.kind != 'type'`,
    ...(place ? [place.sql] : []),
    without.sql,
    'ORDER BY l.name, e.name',
  ].join('\n');
  const params = [...categories, ...(place?.ids ?? []), ...without.params];
  const found = await ask(turn, 'model_query', { model, sql, params, limit: MAX_LISTED }, things);
  const rows = found.rows ?? [];
  if (place?.isRoom && rows.length === 0) {
    const known = { model, sql: knownInRooms(marks), params: categories };
    if ((await ask(turn, 'model_query', known, things)).rows?.length === 0) {
      throw new Unable(`The index only contains the storeys of ${things}, not their rooms.`);
    }
  }
  const where = [place?.name, lacking && `without ${code(lacking)}`].filter(Boolean).join(' ');
  const total = Number(rows[0]?.total ?? 0);
  const many = count(total, singular(things), things);
  const head = `${code(turn.workplace.fileNameOf(model))} has ${many}${where && ` ${where}`}`;
  const lines = rows.map((row) => `${nameOf(row)}${row.level && !place ? `, ${row.level}` : ''}`);
  const more = total - lines.length;
  return answer(
    rows.length > 0 ? `${head}:` : `${head}.`,
    [bullets(lines), ...(more > 0 ? [`… and ${more} more.`] : [])].join('\n\n'),
    found,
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

/**
 * Returns the model that the user named as a place. Otherwise, returns the only model or asks the user to
 * choose one.
 */
async function chooseModel(
  turn: Turn,
  place: string | undefined,
): Promise<IndexedModel & { readonly place?: string }> {
  if (place !== undefined && looksLikeFile(place) && projectProgram(place) === null) {
    throw new Unable(`${code(place)} can’t be indexed. Only Archicad, Revit and Rhino models can.`);
  }
  const purpose = 'look at the indexes of the models';
  const status = await turn.use<IndexStatus>('model_index_status', {}, { purpose, detail: 'models' });
  if (status.error) throw new Unable(status.error);
  if (status.indexing === 'off') {
    await offerIndex(turn);
    return chooseModel(turn, place);
  }
  const models = status.models ?? [];
  // Models in different folders may have the same name.
  const nameOfModel = ({ model }: IndexedModel) => turn.workplace.nameOf(model);
  const isNamed = (model: IndexedModel, written: string) =>
    [nameOfModel(model), turn.workplace.fileNameOf(model.model)]
      .flatMap((name) => [name, name.replace(/\.\w+$/, '')])
      .some((name) => foldedText(name) === foldedText(written.trim()));
  const named = place === undefined ? undefined : models.find((model) => isNamed(model, place));
  if (named?.usable) return named;
  const usable = named ? [] : models.filter((model) => model.usable);
  const [first] = usable;
  if (first === undefined) {
    if (models.length === 0) {
      throw new Unable(
        'This project contains no Archicad, Revit or Rhino models, and other models can’t be indexed.',
      );
    }
    throw notIndexed(named ? [named] : models, nameOfModel);
  }
  const names = usable.map(nameOfModel);
  const unknown = (written: string) =>
    new Unable(
      `There is no indexed model ${code(written)}. The indexed models are:\n\n${bullets(names.map(code))}`,
    );
  if (place !== undefined && looksLikeFile(place)) throw unknown(place);
  if (usable.length === 1) return { ...first, place };
  const written = await turn.ask('Which model do you mean?', names);
  const chosen = usable.find((model) => isNamed(model, written));
  if (!chosen) throw unknown(written);
  return { ...chosen, place };
}

/** Explains why none of these models can be queried. */
function notIndexed(models: readonly IndexedModel[], nameOf: (model: IndexedModel) => string): Unable {
  const isInProgress = models.some(({ state, skipped }) => IN_PROGRESS.has(state) && !skipped);
  const reasons = models.map((model) => `${nameOf(model)}: ${model.error ?? model.stage ?? model.state}`);
  const wasSkipped = models.some(({ skipped }) => skipped);
  return new Unable(
    [
      isInProgress ? 'Still being indexed:' : 'Couldn’t be indexed:',
      bullets(reasons),
      ...(wasSkipped ? [`Indexing was skipped. ${HOW_TO_INDEX}`] : []),
    ].join('\n\n'),
  );
}
