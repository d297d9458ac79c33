import { isRecord } from '../../../isRecord';
import { filledOr, recordsOf, textOr } from '../../../read';
import { namedGuidOf } from '../guids';

type Fields = Readonly<Record<string, unknown>>;

export interface ClassificationSystem {
  readonly guid: string;
  readonly name: string;
  /** The name with the version, which tells editions of the same system apart. */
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
  /** Archicad calls it "id". */
  readonly code: string;
  readonly name: string;
  readonly description: string;
  /** GUID of the item above; null at the top. */
  readonly parent: string | null;
  readonly depth: number;
}

/**
 * Reads the items in a response to "GetAllClassificationsInSystem", each before those under it. An item without a GUID
 * is left out with all that lie under it.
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

/** What an element is in one system. */
export interface ElementClassification {
  /** GUID of the system, which some versions leave out. */
  readonly system: string | null;
  /** GUID of the item; null for an unclassified element. */
  readonly item: string | null;
}

/**
 * Reads an element's entry in a response to "GetClassificationsOfElements", in the order of the requested systems. Null
 * stands for a system that Archicad reported an error for.
 */
export function elementClassificationsIn(entry: Fields): readonly (ElementClassification | null)[] {
  return recordsOf(entry.classificationIds).map((listed) => {
    if (listed.error) return null;
    const id = isRecord(listed.classificationId) ? listed.classificationId : listed;
    return { system: namedGuidOf(id.classificationSystemId), item: namedGuidOf(id.classificationItemId) };
  });
}

/** Reads the same entry after a request for one system. An element without any classification has an empty list. */
export function onlyClassificationIn(entry: Fields): ElementClassification | null {
  const [only = { system: null, item: null }] = elementClassificationsIn(entry);
  return only;
}
