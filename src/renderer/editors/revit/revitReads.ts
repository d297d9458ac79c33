import { readDetails } from '../../../shared/cad/revit/details';
import type { RevitElementDetails } from '../../../shared/cad/revit/operations';
import { isRecord } from '../../../shared/isRecord';
import { flag, listOf, maybe, number, or, type Read, recordOf, text } from '../../../shared/read';
import type {
  RevitCategory,
  RevitDocState,
  RevitLevel,
  RevitTypeRecord,
  RevitTypeSizes,
  RevitViewRecord,
} from './editorTypes';

type Fields = Readonly<Record<string, unknown>>;

/** Sends a request to Revit and returns its data. Throws with Revit's message if the request fails. */
export async function readRevit(
  path: string,
  route: string,
  more: { readonly query?: Fields; readonly body?: Fields; readonly timeoutMs?: number } = {},
): Promise<Fields> {
  const answer = await dolva.revit.call({ path, route, ...more });
  if (!answer.ok) throw new Error(answer.message);
  return isRecord(answer.data) ? answer.data : {};
}

export async function readRevitDetails(
  path: string,
  ids: readonly string[],
  parameters: 'all' | readonly string[] = 'all',
): Promise<{
  readonly elements: ReadonlyMap<string, RevitElementDetails>;
  readonly revision: string | null;
}> {
  const answer = await readRevit(path, 'elements/details', { body: { ids: ids.map(Number), parameters } });
  const elements = listIn(readDetails, answer.elements);
  return {
    elements: new Map(elements.map((element) => [String(element.id), element])),
    revision: typeof answer.revision === 'string' ? answer.revision : null,
  };
}

const listIn = <Item>(read: Read<Item>, list: unknown): readonly Item[] => listOf(read)(list) ?? [];

const level = recordOf<RevitLevel>({
  id: number,
  name: text,
  elevation_m: number,
  project_elevation_m: maybe(number),
});

const view = recordOf<RevitViewRecord>({
  id: number,
  name: text,
  type: or(text, ''),
  level_id: or(number, null),
  is_template: or(flag, false),
  scale: maybe(number),
  discipline: maybe(text),
  detail_level: maybe(text),
  view_family: maybe(text),
  sheet: maybe(recordOf<NonNullable<RevitViewRecord['sheet']>>({ number: text, name: or(text, null) })),
  placed_on: maybe(
    recordOf<NonNullable<RevitViewRecord['placed_on']>>({ sheet_number: text, sheet_name: or(text, null) }),
  ),
});

const category = recordOf<RevitCategory>({
  builtin: text,
  name: text,
  type: maybe(text),
  count: maybe(number),
});

const sizes = recordOf<RevitTypeSizes>({
  width_m: maybe(number),
  depth_m: maybe(number),
  height_m: maybe(number),
  diameter_m: maybe(number),
  sill_m: maybe(number),
});

const elementType = recordOf<RevitTypeRecord>({
  id: number,
  name: text,
  family: or(text, null),
  category: or(recordOf<NonNullable<RevitTypeRecord['category']>>({ builtin: text, name: text }), null),
  dims: maybe(sizes),
  shape: maybe(text),
  placement: maybe(text),
  is_default: maybe(flag),
});

/** Returns the types of a category or class. Throws if Revit doesn't respond. */
export const readRevitTypes = async (path: string, query: Fields): Promise<readonly RevitTypeRecord[]> =>
  listIn(elementType, (await readRevit(path, 'types', { query })).types);

type Catalog = Pick<RevitDocState, 'status' | 'levels' | 'views' | 'categories'>;

/** Reads the response of each route. Entries without a field that the editor needs are left out. */
const CATALOG: { readonly [Name in keyof Catalog]: (answer: Fields) => Catalog[Name] } = {
  status: (answer) => answer,
  levels: ({ levels }) => listIn(level, levels),
  views: ({ views }) => listIn(view, views),
  categories: ({ categories }) => listIn(category, categories),
};

/** Reads parts of the catalog of a document. Parts for which Revit doesn't respond are left out. */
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
