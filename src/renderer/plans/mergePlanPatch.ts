import type { PlanDocument, PlanElement } from '../../shared/cad/plan';

/**
 * The document after a change in the CAD program. Elements keep their place, since it decides what is drawn over
 * what; attributes and stories stay the same objects. `isOnAllStories` says that the changed elements are told
 * with all their copies, so that one which moved to another level leaves its old one.
 */
export function mergePlanPatch(
  document: PlanDocument,
  changed: readonly PlanElement[],
  removed: readonly string[],
  isOnAllStories = false,
): PlanDocument {
  // Revit's elements may stand on several stories, and a patch may name some of them only.
  const keyOf = ({ guid, story }: PlanElement) => (document.app === 'revit' ? `${guid}@${story}` : guid);
  const gone = new Set(removed);
  const fresh = new Map(changed.map((element) => [keyOf(element), element]));
  const told = new Set(isOnAllStories ? changed.map(({ guid }) => guid) : []);
  const replaced = new Set<string>();
  const kept = document.elements
    .filter((element) => !gone.has(element.guid) && (!told.has(element.guid) || fresh.has(keyOf(element))))
    .map((element) => {
      const key = keyOf(element);
      replaced.add(key);
      return fresh.get(key) ?? element;
    });
  const added = [...fresh].filter(([key, { guid }]) => !replaced.has(key) && !gone.has(guid));
  return { ...document, elements: [...kept, ...added.map(([, element]) => element)] };
}
