import { elementClassificationsIn } from '../../../shared/cad/archicad/answers/classifications';
import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { filledOr, recordsOf, textOr } from '../../../shared/read';
import { type ArchicadCommandSession, askAbout } from './ArchicadCommandSession';
import { humanizeKey } from './values';

/*
 * What elements are assigned to: classifications, categories, design options and groups. A GUID that is null or
 * missing assigns to nothing.
 */

export interface NamedGuid {
  readonly guid: string;
  readonly name: string;
}

export interface CategoryValue extends NamedGuid {
  /** Of the category, such as "StructuralFunction". */
  readonly type: string;
}

export interface DesignOption extends NamedGuid {
  readonly code: string | null;
  /** The name of the set that it belongs to. */
  readonly set: string | null;
}

export interface DesignOptionSet extends NamedGuid {
  readonly options: readonly string[];
}

export interface ElementCategory extends NamedGuid {
  readonly type: string;
  readonly values: readonly NamedGuid[];
}

/** By the GUIDs of the classification systems. */
export type Classifications = ReadonlyMap<string, string>;

export async function readClassifications(
  io: ArchicadCommandSession,
  ids: readonly string[],
  systems: readonly NamedGuid[],
): Promise<ReadonlyMap<string, Classifications>> {
  if (systems.length === 0) return new Map();
  const classificationSystemIds = systems.map(({ guid }) => ({ classificationSystemId: { guid } }));
  const read = (entry: Readonly<Record<string, unknown>>): Classifications => {
    const items = new Map<string, string>();
    elementClassificationsIn(entry).forEach((classification, place) => {
      const system = classification?.system ?? systems[place]?.guid;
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
  return askAbout(io, 'GetCategoryValuesOfElements', ids, ({ categoryValues }) =>
    recordsOf(categoryValues).flatMap((entry) => {
      const guid = namedGuidOf(entry.categoryValueId);
      const type = filledOr(entry.type, null);
      return guid && type ? [{ guid, type, name: filledOr(entry.name, guid) }] : [];
    }),
  );
}

export function readDesignOptionOfElements(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, DesignOption>> {
  return askAbout(io, 'GetDesignOptionForElements', ids, (entry) =>
    entry.status === undefined || entry.status === 'LinkedToDesignOption' ? designOptionOf(entry) : null,
  );
}

function designOptionOf(entry: Readonly<Record<string, unknown>>): DesignOption | null {
  const guid = namedGuidOf(entry.designOptionId);
  if (!guid) return null;
  const { name, id, ownerSetName } = entry;
  return { guid, name: textOr(name, ''), code: filledOr(id, null), set: filledOr(ownerSetName, null) };
}

export function readGroupsOfElements(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  return askAbout(io, 'GetGroupsOfElements', ids, ({ groupId }) => namedGuidOf(groupId));
}

export async function readDesignOptionSets(io: ArchicadCommandSession): Promise<{
  readonly sets: readonly DesignOptionSet[];
  readonly options: readonly DesignOption[];
}> {
  const sets = recordsOf((await io.tryTapir('GetDesignOptionSets'))?.designOptionSets);
  const options = recordsOf((await io.tryTapir('GetDesignOptions'))?.designOptions);
  return {
    sets: sets.flatMap((entry) => {
      const guid = namedGuidOf(entry.designOptionSetId);
      if (!guid) return [];
      const members = recordsOf(entry.designOptions).flatMap(
        ({ designOptionId }) => namedGuidOf(designOptionId) ?? [],
      );
      return [{ guid, name: textOr(entry.name, ''), options: members }];
    }),
    options: options.flatMap((entry) => designOptionOf(entry) ?? []),
  };
}

export async function readCategoryCatalogue(io: ArchicadCommandSession): Promise<readonly ElementCategory[]> {
  const answer = await io.tryTapir('GetElementCategories');
  return recordsOf(answer?.categories).flatMap((entry) => {
    const guid = namedGuidOf(entry.categoryId);
    if (!guid) return [];
    const type = textOr(entry.type, '');
    const values = recordsOf(entry.values).flatMap((value) => {
      const id = namedGuidOf(value.categoryValueId);
      return id ? [{ guid: id, name: filledOr(value.name, id) }] : [];
    });
    return [{ guid, type, name: filledOr(entry.name, humanizeKey(type)), values }];
  });
}
