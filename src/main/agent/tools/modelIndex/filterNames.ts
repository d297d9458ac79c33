import { isRecord } from '../../../../shared/isRecord';
import { givenText, parameterConditions } from './entityFilter';
import { ModelQueryError } from './findModel';

type Fields = Readonly<Record<string, unknown>>;

/** Every name that there is for each; what they belong to can be told by its id as well. */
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

const MOST_TOLD = 20;

/**
 * Refuses names that the model doesn't have: misspelt, they would find nothing, or everything where something
 * is said to be missing. `read` gives the first column of what a statement finds.
 */
export async function checkNames(
  read: (sql: string) => Promise<readonly unknown[]>,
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
    const known = lists.get(what) ?? (await read(LISTS[what])).flatMap((item) => givenText(item) ?? []);
    lists.set(what, known);
    const isKnown = known.includes(name) || (what === 'category' && known.includes(`OST_${name}`));
    if (!isKnown) throw new ModelQueryError(unknownName(what, name, known));
  }
}

function unknownName(what: Named, name: string, known: readonly string[]): string {
  const near = nearNames(name, known);
  const told = near.length > 0 || known.length > MOST_TOLD ? near : known;
  const list = told.map((item) => `"${item}"`).join(', ');
  const hint = near.length > 0 ? ` Near it: ${list}.` : list && ` It has ${list}.`;
  return `This model has no ${what} "${name}".${hint}`;
}

/** Those that were probably meant, the most likely first. */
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
    .slice(0, MOST_TOLD)
    .map(({ item }) => item);
}

/** How many letters have to be changed, added or taken away to make one text of the other. */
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
