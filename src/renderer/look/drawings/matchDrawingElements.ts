import type { PlanElement } from '../../../shared/cad/plan';
import { foldedText } from '../../../shared/foldedText';
import { matchesType, normaliseTypeName } from '../numbers';

export interface MatchedElements {
  /** GUIDs of the elements. */
  readonly found: ReadonlySet<string>;
  readonly unmatched: readonly string[];
}

/** Normalizes the text, because programs encode letters such as "Ä" in two ways. */
const key = (text: string) => foldedText(text.trim());

/** Finds the elements that match entries of the agent. Each entry is a GUID, an element id, or a type. */
export function matchDrawingElements(
  elements: readonly PlanElement[],
  entries: readonly string[],
): MatchedElements {
  const found = new Set<string>();
  const unmatched = entries.filter((entry) => {
    const wanted = key(entry);
    const type = normaliseTypeName(entry, { revit: true });
    const tests: readonly ((element: PlanElement) => boolean)[] = [
      ({ guid }) => key(guid) === wanted,
      ({ id }) => id !== '' && key(id) === wanted,
      (element) => matchesType(type, normaliseTypeName(element.type, { revit: true })),
    ];
    for (const test of tests) {
      const matching = elements.filter(test);
      for (const { guid } of matching) found.add(guid);
      if (matching.length > 0) return false;
    }
    return true;
  });
  return { found, unmatched };
}
