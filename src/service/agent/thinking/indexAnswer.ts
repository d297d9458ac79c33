import { listOf, record, text } from '../../../shared/read';
import type { Seen } from './seen';

type Fields = Readonly<Record<string, unknown>>;

/** States of a model whose index will be ready by itself. */
const UNDER_WAY: ReadonlySet<unknown> = new Set(['queued', 'building', 'syncing']);
const MAX_OTHERS = 50;

const ADVICE =
  "Programs and offices name things differently, so first check what a model contains: SELECT category, class, count(*) FROM entities WHERE category != '' GROUP BY 1, 2, and SELECT DISTINCT name, unit FROM prop_keys. If no category fits the question, say so and list the available ones. It doesn’t mean that there are 0.";

/**
 * Reads what the tools of the model index report about the index itself. Returns null for all other results.
 */
export function indexAnswer(answer: Fields): Pick<Seen, 'output' | 'indexing'> | null {
  const { indexing, error, tables, models } = answer;
  if (indexing === 'off') return { output: 'The project’s models aren’t indexed.', indexing };
  if (indexing !== undefined) {
    // The local agent has no such tool.
    const reason = text(error)?.replace(/ Read the model live with native_test.*$/, '') ?? '';
    return UNDER_WAY.has(indexing)
      ? { output: `${reason} ${WAIT}`, indexing: 'under way' }
      : { output: reason };
  }
  if (tables === undefined) return null;
  const all = listOf(record)(models) ?? [];
  const isUnderWay = all.some(({ usable, state }) => usable !== true && UNDER_WAY.has(state));
  const output = describe(text(tables) ?? '', all);
  return isUnderWay ? { output: `${output}\n${WAIT}`, indexing: 'under way' } : { output };
}

const WAIT = 'To wait for an index that is still being built, make the same call again.';

/**
 * Describes the index to the model. The information needed for queries comes first, because long answers are
 * cut off at the end.
 */
function describe(tables: string, models: readonly Fields[]): string {
  const usable = models.filter((model) => model.usable === true);
  const others = models.filter((model) => model.usable !== true);
  const names = others.slice(0, MAX_OTHERS).map(({ model, state }) => `${fileName(model)} (${state})`);
  const more = others.length > MAX_OTHERS ? ` and ${others.length - MAX_OTHERS} more` : '';
  return [
    `Tables of each index:\n${tables}`,
    ADVICE,
    `Models that can be queried: ${usable.length || 'none'}`,
    ...usable.map(({ model, app, entities, freshness, incomplete }) =>
      JSON.stringify({ model, app, entities, is_current: record(freshness)?.fresh, incomplete }),
    ),
    ...(names.length > 0 ? [`Not ready: ${names.join(', ')}${more}`] : []),
  ].join('\n');
}

const fileName = (path: unknown): string => String(path).split(/[\\/]/).at(-1) ?? '';
