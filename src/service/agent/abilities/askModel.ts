import { bullets, code, codeBlock, count } from '../markdown';
import { Phrases } from '../Phrases';
import { type Turn, Unable } from '../Turn';
import type { Ability } from './ability';

const WHICH = 'how many|which|what|count the|count all';
const HERE = 'in the model|in this model|in my model|in the building|in the house|in the project';
const LACK = 'have no|have not got|are without|without|with no|lack';

const phrases = new Phrases(
  'ask [the|my] (model|index)',
  'ask [the|my] (model|index) : <sql...>',
  'search [in] [the|my] model for <words>',
  `(${WHICH}) <things> [are] [there] (on|in) [the] [level] <level> (${LACK}) [a|an|any] <lacking>`,
  `(${WHICH}) <things> (${LACK}) [a|an|any] <lacking>`,
  `(${WHICH}) <things> [are] [there] (${HERE})`,
  `(${WHICH}) <things> [are] [there] (on|in) [the] [level] <level>`,
  `(${WHICH}) <things> [are] [there]`,
);

/** What people call things, and the categories that the programs put them in. */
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
  readonly level?: string;
  /** A parameter that the things shall not have. */
  readonly lacking?: string;
  readonly words?: string;
  readonly sql?: string;
}

type Row = Readonly<Record<string, unknown>>;

interface Freshness {
  readonly fresh: boolean;
}

interface Told {
  readonly error?: string;
}

interface IndexStatus extends Told {
  readonly note?: string;
  readonly models?: readonly { readonly model: string; readonly usable: boolean; readonly stage?: string }[];
}

interface Found extends Told {
  readonly freshness?: Freshness;
  readonly count?: number;
  readonly truncated?: boolean;
  readonly rows?: readonly Row[];
  readonly results?: readonly Row[];
}

const MOST_LISTED = 40;
const MOST_ROWS = 2000;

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
    const model = await chooseModel(turn);
    const isOpen = !given.things && !given.words && !given.sql;
    const wish = isOpen ? { ...given, words: await turn.ask('What shall I look for in the model?') } : given;
    const name = code(turn.place.fileNameOf(model));
    if (wish.words) {
      const found = await ask(turn, 'model_search', { model, text: wish.words }, wish.words);
      const hits = found.results ?? [];
      const lines = hits
        .slice(0, MOST_LISTED)
        .map((hit) => `${nameOf(hit)}: ${String(hit.match || hit.kind)}`);
      const head = `${code(wish.words)} stands at ${count(hits.length, 'element')} of ${name}`;
      return answer(lines.length > 0 ? `${head}:` : `${head}.`, bullets(lines), found);
    }
    if (wish.sql) {
      const found = await ask(turn, 'model_query', { model, sql: wish.sql }, wish.sql);
      const rows = (found.rows ?? []).slice(0, MOST_LISTED).map((row) => JSON.stringify(row));
      return answer(`${name} answers ${count(found.count ?? 0, 'row')}:`, codeBlock(rows.join('\n')), found);
    }
    return answerAboutThings(turn, model, wish);
  },
};

async function answerAboutThings(turn: Turn, model: string, wish: ModelWish): Promise<string> {
  const { things = '', level, lacking } = wish;
  const categories = CATEGORIES[things] ?? [];
  const sql = [
    'SELECT e.native_id AS id, e.name, l.name AS level FROM entities e',
    'LEFT JOIN entities l ON l.native_id = e.level_ref',
    `WHERE e.category IN (${categories.map(() => '?').join(', ')}) AND e.kind != 'type'`,
    ...(level ? ['AND l.name LIKE ?'] : []),
    ...(lacking
      ? [
          `AND NOT EXISTS (SELECT 1 FROM props p JOIN prop_keys k ON k.kid = p.kid
            LEFT JOIN entities t ON t.native_id = e.type_ref
            WHERE p.eid IN (e.eid, t.eid) AND k.name LIKE ? AND COALESCE(p.text, p.num, p.ref) IS NOT NULL)`,
        ]
      : []),
    'ORDER BY l.name, e.name',
  ].join('\n');
  const params = [...categories, ...(level ? [level] : []), ...(lacking ? [lacking] : [])];
  const found = await ask(turn, 'model_query', { model, sql, params, limit: MOST_ROWS }, things);
  const rows = found.rows ?? [];
  const [one] = [things.replace(/s$/, '')];
  const where = [level && `on ${level}`, lacking && `without ${code(lacking)}`].filter(Boolean).join(' ');
  const many = `${found.truncated ? 'more than ' : ''}${count(rows.length, one, things)}`;
  const head = `${code(turn.place.fileNameOf(model))} has ${many}${where && ` ${where}`}`;
  const lines = rows
    .slice(0, MOST_LISTED)
    .map((row) => `${nameOf(row)}${row.level && !level ? `, ${row.level}` : ''}`);
  const more = rows.length - lines.length;
  return answer(
    rows.length > 0 ? `${head}:` : `${head}.`,
    [bullets(lines), ...(more > 0 ? [`… and ${more} more.`] : [])].join('\n\n'),
    found,
  );
}

const nameOf = ({ name, id }: Row): string => code(String(name ?? id));

const answer = (head: string, body: string, { freshness }: Found): string =>
  [
    head,
    ...(body ? [body] : []),
    freshness?.fresh
      ? 'That is the model as it is now.'
      : 'The index is behind the model, so some of this may have changed.',
  ].join('\n\n');

/** Whatever the index refuses ends the turn with its reason. */
async function ask(turn: Turn, tool: string, args: object, detail: string): Promise<Found> {
  const found = await turn.use<Found>(tool, args, { purpose: 'ask the model', detail });
  if (found.error) throw new Unable(found.error);
  return found;
}

async function chooseModel(turn: Turn): Promise<string> {
  const purpose = 'look at the indexes of the models';
  const status = await turn.use<IndexStatus>('model_index_status', {}, { purpose, detail: 'models' });
  if (status.error) throw new Unable(status.error);
  const models = status.models ?? [];
  const usable = models.filter((model) => model.usable).map(({ model }) => model);
  const [first] = usable;
  if (first === undefined) {
    const working = models.map(
      ({ model, stage }) => `${turn.place.fileNameOf(model)}: ${stage ?? 'waiting'}`,
    );
    throw new Unable(
      working.length > 0
        ? `The models are still being indexed:\n\n${bullets(working)}`
        : 'No model of this project is indexed. Choose “Index this project’s models” in the menu beside its name, and ask me again.',
    );
  }
  if (usable.length === 1) return first;
  const names = usable.map((model) => turn.place.fileNameOf(model));
  const chosen = await turn.ask('Which model do you mean?', names);
  return usable[names.indexOf(chosen)] ?? first;
}
