import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';

/** By what Find & Select finds elements. */

export type CriterionField = 'type' | 'layer' | 'story' | 'id' | 'property' | 'classification';
export type CriterionOp = 'is' | 'isNot' | 'contains';

export interface Criterion {
  readonly field: CriterionField;
  readonly op: CriterionOp;
  /** Layers and stories by their index, as text. */
  readonly value: string;
  /** The GUID of the property, or of the classification's system. */
  readonly key?: string;
}

const EXACT = ['is', 'isNot'] as const;
const TEXT = ['is', 'isNot', 'contains'] as const;

interface CriterionKind {
  readonly field: CriterionField;
  readonly label: string;
  readonly ops: readonly CriterionOp[];
}

export const criterionFields: readonly CriterionKind[] = [
  { field: 'type', label: 'Element Type', ops: EXACT },
  { field: 'layer', label: 'Layer', ops: EXACT },
  { field: 'story', label: 'Home Story', ops: EXACT },
  { field: 'id', label: 'Element ID', ops: TEXT },
  { field: 'property', label: 'Property', ops: TEXT },
  { field: 'classification', label: 'Classification', ops: EXACT },
];

export const criterionOpLabels: Readonly<Record<CriterionOp, string>> = {
  is: 'is',
  isNot: 'is not',
  contains: 'contains',
};

export interface ElementSearch {
  readonly criteria: readonly Criterion[];
  readonly allStories: boolean;
}

/** What was last searched for and taken, in whichever editor; a new one begins with it. */
export const findSelectMemory: { search: ElementSearch } = {
  search: { criteria: [{ field: 'type', op: 'is', value: 'Wall' }], allStories: false },
};

export const typesInPlan = (plan: PlanDocument): readonly string[] =>
  [...new Set(plan.elements.map(({ type }) => type))].sort();

/** What people start from once they have said what it is about. `story` is the one that is shown, if any. */
export function newCriterion(field: CriterionField, plan: PlanDocument, story: number | null): Criterion {
  const starts: Partial<Record<CriterionField, string | number>> = {
    type: typesInPlan(plan)[0],
    layer: plan.layers[0]?.index,
    story: story ?? plan.stories[0]?.index ?? 0,
  };
  return { field, op: 'is', value: String(starts[field] ?? '') };
}

/** Only complete criteria take part in a search. */
export function criterionComplete({ field, value, key }: Criterion): boolean {
  if (field === 'property' || field === 'classification') return Boolean(key);
  return field === 'id' || value !== '';
}

/** As far as the plan can tell: of properties and classifications, only Archicad knows. */
export function criterionMatchesLocally(element: PlanElement, criterion: Criterion): boolean {
  const is = (value: string) => (value === criterion.value) === (criterion.op !== 'isNot');
  switch (criterion.field) {
    case 'type':
      return is(element.type);
    case 'layer':
      return is(String(element.layer));
    case 'story':
      return is(String(element.story));
    case 'id':
      // Plans write an empty text for elements that have no such field.
      return criterionTextMatch(element.id || undefined, criterion);
    case 'property':
    case 'classification':
      return true;
  }
}

/** An element without the text is never found, not even by what it is not. */
export function criterionTextMatch(text: string | undefined, { op, value }: Criterion): boolean {
  if (text === undefined) return false;
  const [found, wanted] = [text, value].map((side) => side.trim().toLocaleLowerCase());
  if (found === undefined || wanted === undefined) return false;
  return op === 'contains' ? found.includes(wanted) : (found === wanted) === (op === 'is');
}
