import type { RevitTypeRecord } from '../../editorTypes';
import { groupedBy } from '../groupedBy';

export interface TypeFamily {
  readonly label: string;
  readonly types: readonly RevitTypeRecord[];
}

export const byName = (a: { readonly name: string }, b: { readonly name: string }): number =>
  a.name.localeCompare(b.name, undefined, { numeric: true });

/** The types that a search leaves, by their families; with several categories, these stand in front. */
export function typeFamilies(
  types: readonly RevitTypeRecord[],
  search: string,
  byCategory: boolean,
): readonly TypeFamily[] {
  const wanted = search.trim().toLowerCase();
  const found = types.filter(({ family, name, category }) =>
    `${family ?? ''} ${name} ${category?.name ?? ''}`.toLowerCase().includes(wanted),
  );
  const families = groupedBy(found, ({ family, name, category }) =>
    byCategory ? `${category?.name || 'Other'} › ${family || name}` : family || name,
  );
  return [...families]
    .map(([label, members]) => ({ label, types: members.toSorted(byName) }))
    .sort((a, b) => a.label.localeCompare(b.label));
}

const NEEDS_FACE: ReadonlySet<string> = new Set(['FaceBased', 'WorkPlaneBased', 'ViewBased', 'Adaptive']);

/** Whether no point of a plan says where an element of this type goes. */
export const needsFace = ({ placement }: RevitTypeRecord): boolean => NEEDS_FACE.has(placement ?? '');
