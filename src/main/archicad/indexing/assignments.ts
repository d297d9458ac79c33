import { type CategoryValue, categoryValuesIn } from '../../../shared/cad/archicad/answers/categories';
import {
  type ClassificationSystem,
  elementClassificationsIn,
} from '../../../shared/cad/archicad/answers/classifications';
import { type DesignOption, designOptionIn } from '../../../shared/cad/archicad/answers/designOptions';
import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { type ArchicadCommandSession, askAbout } from './ArchicadCommandSession';

/*
 * These functions read what elements are assigned to: classifications, categories, design options and groups.
 * A GUID that is null or missing means that there is no assignment.
 */

/** GUIDs of an element's classification items, keyed by the GUID of the classification system. */
export type Classifications = ReadonlyMap<string, string>;

export async function readClassifications(
  io: ArchicadCommandSession,
  ids: readonly string[],
  systems: readonly ClassificationSystem[],
): Promise<ReadonlyMap<string, Classifications>> {
  if (systems.length === 0) return new Map();
  const classificationSystemIds = systems.map(({ guid }) => ({ classificationSystemId: { guid } }));
  const read = (entry: Readonly<Record<string, unknown>>): Classifications => {
    const items = new Map<string, string>();
    elementClassificationsIn(entry).forEach((classification, index) => {
      const system = classification?.system ?? systems[index]?.guid;
      if (system && classification?.item) items.set(system, classification.item);
    });
    return items;
  };
  return askAbout(io, 'GetClassificationsOfElements', ids, read, { classificationSystemIds });
}

export function readElementCategories(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, readonly CategoryValue[]>> {
  return askAbout(io, 'GetCategoryValuesOfElements', ids, categoryValuesIn);
}

export function readDesignOptionOfElements(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, DesignOption>> {
  return askAbout(io, 'GetDesignOptionForElements', ids, (entry) =>
    entry.status === undefined || entry.status === 'LinkedToDesignOption' ? designOptionIn(entry) : null,
  );
}

export function readGroupsOfElements(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  return askAbout(io, 'GetGroupsOfElements', ids, ({ groupId }) => namedGuidOf(groupId));
}
