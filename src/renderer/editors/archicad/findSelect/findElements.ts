import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import { stylesOf } from '../canvas/useShownScene';
import { readElementClassifications } from '../elementReads/classifications';
import { loadPropertyValues } from '../elementReads/properties';
import { type Criterion, criterionMatchesLocally, criterionTextMatch } from './criteria';

/**
 * Returns the elements to search. Hidden ones are excluded, because the user would change them unseen. With
 * `story` null, all stories are searched.
 */
export function searchedElements(
  plan: PlanDocument,
  story: number | null,
  hiddenLayers: readonly number[],
): readonly PlanElement[] {
  const hidden = stylesOf(plan, hiddenLayers).hiddenLayers;
  return plan.elements.filter(
    (element) => !hidden.has(element.layer) && (story === null || element.story === story),
  );
}

/**
 * Returns the GUIDs of the elements that meet every criterion, or null if Archicad did not return all the
 * data needed.
 */
export async function findElements(
  src: string,
  elements: readonly PlanElement[],
  criteria: readonly Criterion[],
  stop: AbortSignal,
): Promise<readonly string[] | null> {
  let found = elements
    .filter((element) => criteria.every((criterion) => criterionMatchesLocally(element, criterion)))
    .map(({ guid }) => guid);
  for (const criterion of criteria) {
    const { field, key, op, value } = criterion;
    if (key === undefined || found.length === 0) continue;
    const isProperty = field === 'property';
    // Values are only read for elements that met the previous criteria.
    const values = await (isProperty ? loadPropertyValues : readElementClassifications)(
      src,
      found,
      key,
      stop,
    );
    if (!values) return null;
    found = found.filter((id) => {
      const known = values.get(id);
      if (isProperty) return criterionTextMatch(known, criterion);
      return known !== undefined && (known === value) === (op === 'is');
    });
  }
  return found;
}
