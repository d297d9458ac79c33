import type { PlanDocument, PlanElement } from '../../shared/cad/plan';

/**
 * The document after a change in the CAD program. Elements keep their place, since it decides what is drawn over
 * what; attributes and stories stay the same objects.
 */
export function mergePlanPatch(
  document: PlanDocument,
  changed: readonly PlanElement[],
  removed: readonly string[],
): PlanDocument {
  // Revit's elements may stand on several stories, and a patch may name some of them only.
  const keyOf = ({ guid, story }: PlanElement) => (document.app === 'revit' ? `${guid}@${story}` : guid);
  const gone = new Set(removed);
  const fresh = new Map(changed.map((element) => [keyOf(element), element]));
  const replaced = new Set<string>();
  const kept = document.elements
    .filter(({ guid }) => !gone.has(guid))
    .map((element) => {
      const key = keyOf(element);
      replaced.add(key);
      return fresh.get(key) ?? element;
    });
  const added = [...fresh].filter(([key, { guid }]) => !replaced.has(key) && !gone.has(guid));
  return { ...document, elements: [...kept, ...added.map(([, element]) => element)] };
}
