import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { SolidLink } from '../../../../shared/cad/archicad/operations';
import type { PlanElement } from '../../../../shared/cad/plan';
import { recordsInPlace, recordsOf } from '../../../../shared/read';
import { elementRefs, readArchicad } from '../archicadReads';

type Ids = readonly string[];
export type SolidPair = Pick<SolidLink, 'target' | 'operator'>;

/** Every target with every operator, but none with itself. */
export const solidPairs = (targets: Ids, operators: Ids): readonly SolidPair[] =>
  targets.flatMap((target) =>
    operators.filter((operator) => operator !== target).map((operator) => ({ target, operator })),
  );

/** How many that would be: of two large selections, too many to make them only to show a button. */
export function countPairs(targets: Ids, operators: Ids): number {
  const known = new Set(operators);
  return targets.length * operators.length - targets.filter((target) => known.has(target)).length;
}

/** Those of the pairs that are linked in Archicad; null when it did not answer. */
export async function linkedPairs(
  src: string,
  targets: Ids,
  operators: Ids,
): Promise<readonly SolidPair[] | null> {
  const answer = await readArchicad(src, 'GetSolidElementLinks', { elements: elementRefs(targets) });
  if (!answer) return null;
  const entries = recordsInPlace(answer?.solidLinks);
  const chosen = new Set(operators);
  return targets.flatMap((target, at) =>
    recordsOf(entries[at]?.solidLinksWithTheGivenTarget).flatMap((link) => {
      const operator = guidOf(link?.operatorId);
      return operator !== null && chosen.has(operator) ? [{ target, operator }] : [];
    }),
  );
}

/** Each as "Wall IW-03", or by its GUID when the plan does not have it. */
export function elementNames(elements: readonly PlanElement[], ids: Ids): readonly string[] {
  const wanted = new Set(ids);
  const names = new Map(
    elements
      .filter(({ guid }) => wanted.has(guid))
      .map(({ guid, type, id }) => [guid, [type, id].filter(Boolean).join(' ')]),
  );
  return ids.map((id) => names.get(id) ?? id);
}
