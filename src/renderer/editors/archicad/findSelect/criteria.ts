import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import { foldedText } from '../../../../shared/foldedText';

/** Criteria by which Find & Select searches. */

export type CriterionField = 'type' | 'layer' | 'story' | 'id' | 'property' | 'classification';
export type CriterionOp = 'is' | 'isNot' | 'contains';

export interface Criterion {
  readonly field: CriterionField;
  readonly op: CriterionOp;
  /** Layers and stories are given by their index as text. */
  readonly value: string;
  /** GUID of the property or of the classification system. */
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

/** Last search whose result was selected, in any editor. New tabs start with it. */
export const findSelectMemory: { search: ElementSearch } = {
  search: { criteria: [{ field: 'type', op: 'is', value: 'Wall' }], allStories: false },
};

export const typesInPlan = (plan: PlanDocument): readonly string[] =>
  [...new Set(plan.elements.map(({ type }) => type))].sort();

/** Returns the initial criterion for a field. `story` is the displayed story, if any. */
export function newCriterion(field: CriterionField, plan: PlanDocument, story: number | null): Criterion {
  const starts: Partial<Record<CriterionField, string | number>> = {
    type: typesInPlan(plan)[0],
    layer: plan.layers[0]?.index,
    story: story ?? plan.stories[0]?.index ?? 0,
  };
  return { field, op: 'is', value: String(starts[field] ?? '') };
}

/** Whether a criterion is complete. Incomplete ones are ignored in a search. */
export function criterionComplete({ field, value, key }: Criterion): boolean {
  if (field === 'property' || field === 'classification') return Boolean(key);
  return field === 'id' || value !== '';
}

/**
 * Whether an element meets a criterion as far as the plan shows. Properties and classifications are only
 * known to Archicad.
 */
export function criterionMatchesLocally(element: PlanElement, criterion: Criterion): boolean {
  const matches = (value: string) => (value === criterion.value) === (criterion.op !== 'isNot');
  switch (criterion.field) {
    case 'type':
      return matches(element.type);
    case 'layer':
      return matches(String(element.layer));
    case 'story':
      return matches(String(element.story));
    case 'id':
      // In plans, an empty text stands for elements without this field.
      return criterionTextMatch(element.id || undefined, criterion);
    case 'property':
    case 'classification':
      return true;
  }
}

/** Whether a text meets a criterion. An element without the text never does, not even with "is not". */
export function criterionTextMatch(text: string | undefined, { op, value }: Criterion): boolean {
  if (text === undefined) return false;
  const [found, searched] = [text, value].map((side) => foldedText(side.trim()));
  if (found === undefined || searched === undefined) return false;
  return op === 'contains' ? found.includes(searched) : (found === searched) === (op === 'is');
}
