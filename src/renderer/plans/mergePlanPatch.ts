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
  const removedGuids = new Set(removed);
  const changedByKey = new Map(changed.map((element) => [keyOf(element), element]));
  const completeGuids = new Set(isOnAllStories ? changed.map(({ guid }) => guid) : []);
  const replaced = new Set<string>();
  const existing = document.elements
    .filter(
      (element) =>
        !removedGuids.has(element.guid) &&
        (!completeGuids.has(element.guid) || changedByKey.has(keyOf(element))),
    )
    .map((element) => {
      const key = keyOf(element);
      replaced.add(key);
      return changedByKey.get(key) ?? element;
    });
  const added = [...changedByKey].filter(([key, { guid }]) => !replaced.has(key) && !removedGuids.has(guid));
  return { ...document, elements: [...existing, ...added.map(([, element]) => element)] };
}
