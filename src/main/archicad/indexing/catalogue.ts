import { createHash } from 'node:crypto';
import { basename, extname } from 'node:path';
import { categoriesIn } from '../../../shared/cad/archicad/answers/categories';
import { classificationItemsIn } from '../../../shared/cad/archicad/answers/classifications';
import { designOptionSetsIn, designOptionsIn } from '../../../shared/cad/archicad/answers/designOptions';
import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { UNDO_FAVORITE } from '../../../shared/cad/archicad/operations';
import { fieldsOf, filledOr, numberOr, recordsOf, textOr } from '../../../shared/read';
import type { IndexBatch, IndexEntity } from '../../modelIndex/batch';
import { ArchicadBridgeError, withArchicadLock } from '../bridge';
import { readPlanStories } from '../plan/stories';
import { listIn } from '../values';
import type { ArchicadCommandSession, Fields } from './ArchicadCommandSession';
import type { ProjectFacts } from './ProjectFacts';
import { catalogueId, humanizeKey, joinedName } from './values';

/* These functions read everything in a project except its elements. Each domain fits into one batch. */

const TREE_MS = 60_000;

/** Id of the project itself, whose version changes with its stories. */
export const DOCUMENT = 'doc';

export const titleOf = (file: string): string => basename(file, extname(file));

const digestOf = (value: unknown): string =>
  createHash('sha1').update(JSON.stringify(value)).digest('hex').slice(0, 16);

/**
 * Returns a version of the names that elements refer to: stories, attributes such as layers, design options and
 * properties. Archicad doesn't report their changes. Classifications are left out, because there can be many
 * thousands, and Archicad is blocked while it lists them.
 */
export async function readNamesVersion(project: ProjectFacts): Promise<string> {
  const { io } = project;
  const stories = await withArchicadLock(io.port, () => readPlanStories(io.port));
  const properties = [...(await project.propertyKeys()).values()].map(({ key }) => [key.key, key.name]);
  return digestOf([stories, await readAttributes(project), await designOptions(io), properties]);
}

/** Reads the project and its stories. `names` is the version that `readNamesVersion` returns. */
export async function readDocument(
  io: ArchicadCommandSession,
  file: string,
  names: string,
): Promise<IndexBatch> {
  const stories = await withArchicadLock(io.port, () => readPlanStories(io.port));
  const answer = await io.tryTapir('GetProjectInfoFields');
  const fields = recordsOf(answer && listIn(answer)).flatMap((field) => {
    const name = filledOr(field.projectInfoName, null) ?? filledOr(field.projectInfoId, null);
    return name === null ? [] : [[name, field.projectInfoValue] as const];
  });
  const project: IndexEntity = {
    id: DOCUMENT,
    kind: 'document',
    name: titleOf(file),
    extra: { path: file, fields: Object.fromEntries(fields) },
    version: digestOf([names, fields]),
  };
  // All stories share a version. When it changes, the elements on them are read again: Archicad moves them with
  // their story, and their tops may be linked to another one.
  const version = digestOf(stories.map(({ index, level, height }) => [index, level, height]));
  const levels = stories.map(({ index, name, height }): IndexEntity => {
    return { id: `story:${index}`, kind: 'level', name, version, extra: { index, height } };
  });
  return {
    ...batchOf('document', [project, ...levels]),
    geometry: stories.map(({ index, level }) => ({ id: `story:${index}`, elevation: level })),
    meta: { units: 'm', app: 'archicad', path: file },
  };
}

/** Returns a batch that replaces all entities of a domain. */
const batchOf = (domain: IndexBatch['domain'], entities: readonly IndexEntity[]): IndexBatch => ({
  domain,
  entities,
  subjects: entities.map(({ id }) => id),
  isWhole: true,
});

/** Attribute types, each with its kind in an index and the prefix of its ids. */
const ATTRIBUTES = [
  ['Layer', 'workset', 'layer'],
  ['LayerCombination', 'filter', 'layercomb'],
  ['BuildingMaterial', 'material', 'mat'],
  ['Surface', 'material', 'surface'],
  ['Composite', 'type', 'comp'],
  ['Profile', 'type', 'profile'],
  ['Fill', 'pattern', 'fill'],
  ['Line', 'pattern', 'line'],
  ['ZoneCategory', 'category', 'zonecat'],
  ['MEPSystem', 'system', 'mepsys'],
] as const;

async function readAttributes({ io, structures }: ProjectFacts): Promise<readonly IndexEntity[]> {
  const { records } = await structures();
  const entities: IndexEntity[] = [];
  for (const [attributeType, kind, prefix] of ATTRIBUTES) {
    const asking = io.tryTapir('GetAttributesByType', { attributeType });
    const { attributes } = await io.list(attributeType, [attributeType], asking);
    for (const entry of recordsOf(attributes)) {
      const guid = namedGuidOf(entry);
      // Elements refer to their layer by its index.
      const id = prefix === 'layer' ? `layer:${numberOr(entry.index, 0)}` : catalogueId(prefix, guid);
      if (!guid || !id) continue;
      entities.push({
        id,
        kind,
        class: attributeType,
        name: filledOr(entry.name, null),
        unique_id: guid,
        version: attributeVersion(attributeType, entry, records.get(guid)),
      });
    }
  }
  return entities;
}

/**
 * Returns the version of an attribute, or null if it is unknown. Not every add-on reports modification times, so
 * composites and complex profiles, on which the amounts of material depend, are compared with all their settings.
 */
function attributeVersion(type: string, { modificationTime }: Fields, record?: Fields): string | null {
  if (record) return digestOf(record);
  // The settings of a layer are changed often, and change nothing at its elements.
  return type === 'Layer' || modificationTime == null ? null : String(modificationTime);
}

export async function readCatalogue(project: ProjectFacts): Promise<IndexBatch> {
  const { io } = project;
  const entities = [...(await readAttributes(project))];
  for (const { guid, name } of await project.systems()) {
    const id = `cls:${guid}`;
    entities.push({ id, kind: 'category', class: 'ClassificationSystem', name });
    const classificationSystemId = { guid };
    const asking = io.tryOfficial('GetAllClassificationsInSystem', { classificationSystemId });
    entities.push(...classificationItems(await io.list(id, ['ClassificationItem'], asking), id, name));
  }
  const ofCategories = ['ElementCategory', 'ElementCategoryValue'];
  const categories = categoriesIn(
    await io.list('element categories', ofCategories, io.tryTapir('GetElementCategories')),
  );
  for (const { guid, name, type, values } of categories) {
    const parent = `elcat:${guid}`;
    entities.push({
      id: parent,
      kind: 'category',
      class: 'ElementCategory',
      name: name || humanizeKey(type),
      extra: { type },
    });
    for (const value of values) {
      const common = { kind: 'category', class: 'ElementCategoryValue', parent };
      entities.push({ ...common, id: `catval:${value.guid}`, name: value.name });
    }
  }
  entities.push(...(await designOptions(io)));
  const keys = [...(await project.propertyKeys()).values()].map(({ key }) => key);
  return {
    ...batchOf('catalog', entities),
    unlisted: io.unlisted,
    // Every project has properties. Without a list, the elements keep theirs.
    ...(keys.length > 0 && { prop_keys: keys }),
  };
}

function classificationItems(answer: Fields, systemId: string, system: string): readonly IndexEntity[] {
  return classificationItemsIn(answer).map(({ guid, code, name, parent }) => ({
    id: `clsitem:${guid}`,
    kind: 'category',
    class: 'ClassificationItem',
    name: joinedName(code, name),
    parent: parent === null ? systemId : `clsitem:${parent}`,
    extra: { code: code || null, system },
  }));
}

async function designOptions(io: ArchicadCommandSession): Promise<readonly IndexEntity[]> {
  const ask = (name: string, entityClass: string) => io.list(name, [entityClass], io.tryTapir(name));
  const sets = designOptionSetsIn(await ask('GetDesignOptionSets', 'DesignOptionSet'));
  const options = designOptionsIn(await ask('GetDesignOptions', 'DesignOption'));
  return [
    ...sets.map(({ guid, name }): IndexEntity => {
      return { id: `optset:${guid}`, kind: 'option', class: 'DesignOptionSet', name };
    }),
    ...options.map(({ guid, name, code, set }): IndexEntity => {
      const owner =
        sets.find((one) => one.options.includes(guid)) ?? sets.find((one) => set !== '' && one.name === set);
      const parent = owner ? `optset:${owner.guid}` : null;
      const common = { id: `opt:${guid}`, kind: 'option', class: 'DesignOption', parent };
      return { ...common, name: joinedName(code, name), extra: { code: code || null, set: set || null } };
    }),
  ];
}

/** Returns the favorites and the skins of composites. The composites themselves are in the catalogue. */
export async function readTypes({ io, structures }: ProjectFacts): Promise<IndexBatch> {
  const ofFavorites = ['Favorite', 'FavoriteFolder'];
  const { rootFolder } = await io.list('favorites', ofFavorites, io.tryTapir('GetFavoriteFolders'));
  const favorites = favoriteEntities(rootFolder, '', null);
  const composites = [...(await structures()).composites.values()];
  const ids = composites.map(({ guid }) => `comp:${guid}`);
  return {
    domain: 'types',
    isWhole: true,
    unlisted: io.unlisted,
    entities: favorites,
    subjects: [...favorites.map(({ id }) => id), ...ids],
    layers: composites.flatMap(({ skins }, index) =>
      skins.map(({ material, thickness, core }, skin) => {
        const composite = ids[index] ?? '';
        return [composite, skin, core ? 'core' : 'skin', catalogueId('mat', material), thickness] as const;
      }),
    ),
  };
}

function favoriteEntities(folder: unknown, path: string, parent: string | null): readonly IndexEntity[] {
  const { name, favorites, subFolders } = fieldsOf(folder);
  // The root folder has no path.
  const id = path ? `favfolder:${path}` : null;
  const own = id ? [{ id, kind: 'other', class: 'FavoriteFolder', name: filledOr(name, path), parent }] : [];
  const listed = Array.isArray(favorites) ? favorites : [];
  return [
    ...own,
    ...listed.flatMap((favorite: unknown) => {
      const title = filledOr(favorite, null) ?? filledOr(fieldsOf(favorite).name, null);
      return title === null || title.startsWith(UNDO_FAVORITE)
        ? []
        : [{ id: `fav:${title}`, kind: 'type', class: 'Favorite', name: title, parent: id }];
    }),
    ...recordsOf(subFolders).flatMap((child) => {
      const title = textOr(child.name, '');
      return favoriteEntities(child, path ? `${path}/${title}` : title, id);
    }),
  ];
}

const MAPS = [
  ['ProjectMap', 'view'],
  ['PublicViewMap', 'view'],
  ['LayoutBook', 'sheet'],
] as const;

export async function readViews(io: ArchicadCommandSession): Promise<IndexBatch> {
  const entities: IndexEntity[] = [];
  let isWhole = true;
  for (const [map, kind] of MAPS) {
    const answer = await io
      .tryTapir('GetNavigatorItemTree', { navigatorMapId: map }, TREE_MS)
      .catch(noneIfLate);
    isWhole &&= answer !== null;
    entities.push(...navigatorEntities(answer?.navigatorItemTree, map, kind, null));
  }
  return { ...batchOf('views', entities), isWhole };
}

/**
 * Returns null after a timeout. A navigator map may be too large for one response, and an index without it is
 * better than one that is never completed.
 */
function noneIfLate(error: unknown): null {
  if (error instanceof ArchicadBridgeError && error.code === 'timeout') return null;
  throw error;
}

function navigatorEntities(
  entry: unknown,
  map: string,
  kind: 'view' | 'sheet',
  parent: string | null,
): readonly IndexEntity[] {
  const wrapped = fieldsOf(entry);
  const item = wrapped.navigatorItem ? fieldsOf(wrapped.navigatorItem) : wrapped;
  const id = catalogueId('nav', item.navigatorItemId);
  const type = textOr(item.type, '');
  const name = item.name === '???' ? null : item.name;
  const own: readonly IndexEntity[] = id
    ? [
        {
          id,
          class: type,
          name: joinedName(item.uiId, name),
          parent,
          kind: type === 'LayoutItem' ? 'sheet' : /Folder|Root|Subset/i.test(type) ? 'other' : kind,
          extra: { map, source: namedGuidOf(item.sourceNavigatorItemId) },
        },
      ]
    : [];
  const children = recordsOf(item.children).flatMap((child) =>
    navigatorEntities(child, map, kind, id ?? parent),
  );
  return [...own, ...children];
}

export async function readLinks(io: ArchicadCommandSession): Promise<IndexBatch> {
  const answer = await io.tryTapir('GetHotlinks');
  return batchOf('links', hotlinkEntities(answer?.hotlinks, null));
}

function hotlinkEntities(list: unknown, parent: string | null): readonly IndexEntity[] {
  return recordsOf(list).flatMap((hotlink: Fields) => {
    const location = filledOr(hotlink.location, null);
    const id = location && `hotlink:${createHash('sha1').update(location).digest('hex').slice(0, 12)}`;
    // A path may come from Archicad on Windows, whatever system this runs on.
    const name = location?.split(/[\\/]/).at(-1) || location;
    const own = id ? [{ id, kind: 'link', class: 'Hotlink', name, parent, extra: { location } }] : [];
    return [...own, ...hotlinkEntities(hotlink.children, id ?? parent)];
  });
}
