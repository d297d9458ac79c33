import type { PlanElement, PlanStory } from '../../../../shared/cad/plan';

/** Returns "Family: Type" as Revit shows it, or whichever of the two exists. */
export function revitElementName(element: PlanElement | undefined): string | null {
  const type = element?.typeName || element?.id;
  const family = element?.family;
  if (family && type && family !== type) return `${family}: ${type}`;
  return type || family || null;
}

/** Returns the description of an element that is sent to the chat. */
export function revitElementSummary(
  element: PlanElement | undefined,
  id: string,
  stories: readonly PlanStory[],
) {
  return {
    id,
    name: revitElementName(element),
    type: element?.category || element?.type || null,
    storey: stories.find(({ index }) => index === element?.story)?.name ?? null,
  };
}

export function revitHoverText(element: PlanElement | undefined, id: string): string {
  if (!element) return id;
  const { category, type, family, typeName, id: name } = element;
  return [category || type, family, typeName || name, id].filter(Boolean).join(' : ');
}
