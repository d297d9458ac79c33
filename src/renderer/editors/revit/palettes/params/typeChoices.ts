import { foldedText } from '../../../../../shared/foldedText';
import type { RevitTypeRecord } from '../../editorTypes';
import { groupedBy } from '../groupedBy';

export interface TypeFamily {
  readonly label: string;
  readonly types: readonly RevitTypeRecord[];
}

export const byName = (a: { readonly name: string }, b: { readonly name: string }): number =>
  a.name.localeCompare(b.name, undefined, { numeric: true });

/**
 * Returns the types that match a search, grouped by family. With several categories, each label starts with
 * the category.
 */
export function typeFamilies(
  types: readonly RevitTypeRecord[],
  search: string,
  byCategory: boolean,
): readonly TypeFamily[] {
  const wanted = foldedText(search.trim());
  const found = types.filter(({ family, name, category }) =>
    foldedText(`${family ?? ''} ${name} ${category?.name ?? ''}`).includes(wanted),
  );
  const families = groupedBy(found, ({ family, name, category }) =>
    byCategory ? `${category?.name || 'Other'} › ${family || name}` : family || name,
  );
  return [...families]
    .map(([label, members]) => ({ label, types: members.toSorted(byName) }))
    .sort((a, b) => a.label.localeCompare(b.label));
}

const NEEDS_FACE: ReadonlySet<string> = new Set(['FaceBased', 'WorkPlaneBased', 'ViewBased', 'Adaptive']);

/**
 * Whether elements of this type need a face or a view, so that they can't be placed by a point in the plan.
 */
export const needsFace = ({ placement }: RevitTypeRecord): boolean => NEEDS_FACE.has(placement ?? '');
