import type { SolidLink } from '../../../../shared/cad/archicad/operations';
import type { PlanElement } from '../../../../shared/cad/plan';
import { elementRefs, readArchicad, recordsOf } from '../archicadReads';
import { guidValue } from '../fields/values';

type Ids = readonly string[];
export type SolidPair = Pick<SolidLink, 'target' | 'operator'>;

/** Every target with every operator, but none with itself. */
export const solidPairs = (targets: Ids, operators: Ids): readonly SolidPair[] =>
  targets.flatMap((target) =>
    operators.filter((operator) => operator !== target).map((operator) => ({ target, operator })),
  );

/** Those of the pairs that are linked in Archicad; null when it did not answer. */
export async function linkedPairs(
  src: string,
  pairs: readonly SolidPair[],
): Promise<readonly SolidPair[] | null> {
  const targets = [...new Set(pairs.map(({ target }) => target))];
  const answer = await readArchicad(src, 'GetSolidElementLinks', { elements: elementRefs(targets) });
  if (!answer) return null;
  const entries = recordsOf(answer, 'solidLinks');
  const operators = new Map(
    targets.map((target, at) => {
      const links = recordsOf(entries[at] ?? null, 'solidLinksWithTheGivenTarget');
      return [target, links.map((link) => guidValue(link?.operatorId))];
    }),
  );
  return pairs.filter(({ target, operator }) => operators.get(target)?.includes(operator.toUpperCase()));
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
