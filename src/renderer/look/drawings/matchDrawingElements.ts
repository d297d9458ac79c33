import type { PlanElement } from '../../../shared/cad/plan';
import { matchesType, normaliseTypeName } from '../numbers';

export interface MatchedElements {
  /** GUIDs. */
  readonly found: ReadonlySet<string>;
  readonly unmatched: readonly string[];
}

/** Programs spell an "Ä" in two ways. */
const key = (text: string) => text.normalize('NFC').trim().toLowerCase();

/** The elements that some entries mean, each a GUID, an ID as people number them, or a type. */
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
