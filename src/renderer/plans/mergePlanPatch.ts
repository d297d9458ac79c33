import type { PlanDocument, PlanElement } from '../../shared/cad/plan';

/**
 * Returns the document after a change in the CAD program. Elements keep their position in the list, which
 * determines the drawing order. `isOnAllStories` means that all copies of the changed elements are included,
 * so that an element moved to another level disappears from its old one.
 */
export function mergePlanPatch(
  document: PlanDocument,
  changed: readonly PlanElement[],
  removed: readonly string[],
  isOnAllStories = false,
): PlanDocument {
  // Revit elements may appear on several stories, and a patch may contain only some of the copies.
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
