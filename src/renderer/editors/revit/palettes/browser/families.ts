import { recordsOf } from '../../../../../shared/read';
import { coreErrorMessage } from '../../../../app/backend/coreErrorMessage';
import type { RevitCategory } from '../../editorTypes';
import { readRevit } from '../../revitReads';
import { groupedBy } from '../groupedBy';
import { byName } from '../params/typeChoices';
import { modelCategories, type RevitBrowserNode } from './browserTree';

const AT_ONCE = 3;

interface LoadedType {
  readonly id: number;
  readonly name: string;
  readonly family: string;
  readonly category: string;
}

/** Returns the loaded families by category. Rejects only if no category could be read. */
export async function readFamilies(
  src: string,
  categories: readonly RevitCategory[],
): Promise<readonly RevitBrowserNode[]> {
  const wanted = modelCategories(categories).map(({ builtin, name }) => ({ category: builtin || name }));
  const queries = wanted.length > 0 ? wanted : [{}];
  const types = new Map<number, LoadedType>();
  const failures: string[] = [];
  for (let from = 0; from < queries.length; from += AT_ONCE) {
    await Promise.all(
      queries.slice(from, from + AT_ONCE).map(async (query) => {
        try {
          const answer = await readRevit(src, 'types', { query });
          for (const type of recordsOf(answer.types).flatMap(loadedType)) types.set(type.id, type);
        } catch (error) {
          failures.push(coreErrorMessage(error));
        }
      }),
    );
  }
  const [failure] = failures;
  if (types.size === 0 && failure !== undefined) throw new Error(failure);
  return familyNodes([...types.values()]);
}

function loadedType({ id, name, family, category }: Readonly<Record<string, unknown>>): LoadedType[] {
  if (typeof id !== 'number' || typeof name !== 'string') return [];
  const [of] = recordsOf([category]);
  return [
    {
      id,
      name,
      family: typeof family === 'string' && family ? family : name,
      category: typeof of?.name === 'string' && of.name ? of.name : 'Other',
    },
  ];
}

function familyNodes(types: readonly LoadedType[]): readonly RevitBrowserNode[] {
  const branches = (
    prefix: string,
    members: readonly LoadedType[],
    key: 'category' | 'family',
    childrenOf: (id: string, members: readonly LoadedType[]) => readonly RevitBrowserNode[],
  ) =>
    [...groupedBy(members, (type) => type[key])]
      .sort(([a], [b]) => a.localeCompare(b))
      .map(([label, below]) => {
        const id = `${prefix}/${label}`;
        return { id, label, children: childrenOf(id, below) };
      });
  return branches('families', types, 'category', (category, ofCategory) =>
    branches(category, ofCategory, 'family', (family, ofFamily) =>
      ofFamily.toSorted(byName).map(({ id, name }) => ({
        id: `${family}/${id}`,
        label: name,
        leaf: { kind: 'other', what: 'Family types' },
      })),
    ),
  );
}
