import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { SolidLink } from '../../../../shared/cad/archicad/operations';
import type { PlanElement } from '../../../../shared/cad/plan';
import { recordsInPlace, recordsOf } from '../../../../shared/read';
import { elementRefs, readArchicad } from '../archicadReads';

type Ids = readonly string[];
export type SolidPair = Pick<SolidLink, 'target' | 'operator'>;

/** Returns every combination of a target with an operator, except for an element with itself. */
export const solidPairs = (targets: Ids, operators: Ids): readonly SolidPair[] =>
  targets.flatMap((target) =>
    operators.filter((operator) => operator !== target).map((operator) => ({ target, operator })),
  );

/** Returns the number of pairs without creating them, since two large selections have too many. */
export function countPairs(targets: Ids, operators: Ids): number {
  const known = new Set(operators);
  return targets.length * operators.length - targets.filter((target) => known.has(target)).length;
}

/** Returns the pairs that are linked in Archicad, or null if Archicad did not respond. */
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

/** Returns names such as "Wall IW-03", or the GUID of an element that the plan doesn't contain. */
export function elementNames(elements: readonly PlanElement[], ids: Ids): readonly string[] {
  const requested = new Set(ids);
  const names = new Map(
    elements
      .filter(({ guid }) => requested.has(guid))
      .map(({ guid, type, id }) => [guid, [type, id].filter(Boolean).join(' ')]),
  );
  return ids.map((id) => names.get(id) ?? id);
}
