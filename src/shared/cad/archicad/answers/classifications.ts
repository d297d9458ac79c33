import { isRecord } from '../../../isRecord';
import { filledOr, recordsOf, textOr } from '../../../read';
import { namedGuidOf } from '../guids';

type Fields = Readonly<Record<string, unknown>>;

export interface ClassificationSystem {
  readonly guid: string;
  readonly name: string;
  /** Name followed by the version, because several editions of a system can be loaded. */
  readonly title: string;
}

/** Reads the systems in a response to "GetClassificationSystems". */
export function classificationSystemsIn(response: Fields): readonly ClassificationSystem[] {
  return recordsOf(response.classificationSystems).flatMap((entry) => {
    const guid = namedGuidOf(entry.classificationSystemId);
    if (guid === null) return [];
    const name = filledOr(entry.name, guid);
    return { guid, name, title: `${name} ${textOr(entry.version, '')}`.trim() };
  });
}

export interface ClassificationItem {
  readonly guid: string;
  /** Code of the item, which Archicad calls "id". */
  readonly code: string;
  readonly name: string;
  readonly description: string;
  /** GUID of the parent item; null at the top level. */
  readonly parent: string | null;
  readonly depth: number;
}

/**
 * Reads the items in a response to "GetAllClassificationsInSystem", parents before their children. An item
 * without a GUID is skipped together with everything below it.
 */
export function classificationItemsIn(response: Fields): readonly ClassificationItem[] {
  const items: ClassificationItem[] = [];
  function add(list: unknown, parent: string | null, depth: number): void {
    for (const entry of recordsOf(list)) {
      const item = isRecord(entry.classificationItem) ? entry.classificationItem : entry;
      const guid = namedGuidOf(item.classificationItemId);
      if (guid === null) continue;
      items.push({
        guid,
        code: textOr(item.id, ''),
        name: textOr(item.name, ''),
        description: textOr(item.description, ''),
        parent,
        depth,
      });
      add(item.children, guid, depth + 1);
    }
  }
  add(response.classificationItems, null, 0);
  return items;
}

/** Classification of an element in one system. */
export interface ElementClassification {
  /** GUID of the system; null if Archicad leaves it out, as some versions do. */
  readonly system: string | null;
  /** GUID of the item; null for an unclassified element. */
  readonly item: string | null;
}

/**
 * Reads an element's entry in a response to "GetClassificationsOfElements", in the order of the requested
 * systems. Systems for which Archicad reported an error are null.
 */
export function elementClassificationsIn(entry: Fields): readonly (ElementClassification | null)[] {
  return recordsOf(entry.classificationIds).map((listed) => {
    if (listed.error) return null;
    const id = isRecord(listed.classificationId) ? listed.classificationId : listed;
    return { system: namedGuidOf(id.classificationSystemId), item: namedGuidOf(id.classificationItemId) };
  });
}

/**
 * Reads an element's entry in a response to "GetClassificationsOfElements" that was requested for a single
 * system. Archicad sends an empty list for an element without any classification.
 */
export function onlyClassificationIn(entry: Fields): ElementClassification | null {
  const [only = { system: null, item: null }] = elementClassificationsIn(entry);
  return only;
}
