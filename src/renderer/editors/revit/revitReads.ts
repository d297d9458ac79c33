import type { RevitElementDetails } from '../../../shared/cad/revit/operations';
import { isRecord } from '../../../shared/isRecord';
import type { RevitCategory, RevitDocState, RevitLevel, RevitViewRecord } from './editorTypes';

type Fields = Readonly<Record<string, unknown>>;

/** Reads something from Revit. Throws with its reason. */
export async function readRevit(
  path: string,
  route: string,
  more: { readonly query?: Fields; readonly body?: Fields; readonly timeoutMs?: number } = {},
): Promise<Fields> {
  const answer = await dolva.revit.call({ path, route, ...more });
  if (!answer.ok) throw new Error(answer.message);
  return isRecord(answer.data) ? answer.data : {};
}

/** The entries of a list in Revit's answer. */
export const recordsIn = (list: unknown): readonly Fields[] =>
  Array.isArray(list) ? list.filter(isRecord) : [];

export async function readRevitDetails(
  path: string,
  ids: readonly string[],
  parameters: 'all' | readonly string[] = 'all',
): Promise<{
  readonly elements: ReadonlyMap<string, RevitElementDetails>;
  readonly revision: string | null;
}> {
  const answer = await readRevit(path, 'elements/details', { body: { ids: ids.map(Number), parameters } });
  // As Revit's bridge tells them, which the rest of the editor knows.
  const elements = recordsIn(answer.elements).filter(
    ({ id, parameters: told }) => typeof id === 'number' && isRecord(told),
  ) as unknown as readonly RevitElementDetails[];
  return {
    elements: new Map(elements.map((element) => [String(element.id), element])),
    revision: typeof answer.revision === 'string' ? answer.revision : null,
  };
}

type Catalog = Pick<RevitDocState, 'status' | 'levels' | 'views' | 'categories'>;

const isNamed = (record: Fields): boolean => typeof record.id === 'number' && typeof record.name === 'string';

/** What each route tells; the records are known to the rest of the editor as Revit's bridge sends them. */
const CATALOG: { readonly [Name in keyof Catalog]: (answer: Fields) => Catalog[Name] } = {
  status: (answer) => answer,
  levels: ({ levels }) => recordsIn(levels).filter(isNamed) as unknown as readonly RevitLevel[],
  views: ({ views }) => recordsIn(views).filter(isNamed) as unknown as readonly RevitViewRecord[],
  categories: ({ categories }) =>
    recordsIn(categories).filter(
      ({ builtin }) => typeof builtin === 'string',
    ) as unknown as readonly RevitCategory[],
};

/** Some of what the whole editor wants to know of a document. Whatever Revit does not tell is left out. */
export async function readRevitCatalog(
  path: string,
  wanted: readonly (keyof Catalog)[],
): Promise<Partial<Catalog>> {
  const read = async (name: keyof Catalog) => {
    const query = name === 'categories' ? { counts: '1' } : {};
    const answer = await readRevit(path, name, { query }).catch(() => null);
    return answer ? { [name]: CATALOG[name](answer) } : {};
  };
  return Object.assign({}, ...(await Promise.all(wanted.map(read))));
}
