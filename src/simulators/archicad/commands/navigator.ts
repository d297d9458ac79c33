import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { type Database, type Project, perProject } from '../Project';
import { type Fields, guidFor, guidOf, newGuid, textOf } from '../values';
import { type Commands, carryOut, each } from './command';

/** A saved view in the view map. It shows an item of the project map with its own settings. */
interface SavedView {
  readonly guid: string;
  readonly name: string;
  readonly uiId: string;
  readonly type: string;
  readonly source: string;
}

export const itemOf = ({ guid }: Pick<Database, 'guid'>): string => guidFor(`navigator ${guid}`);
const storyItem = (index: number): string => guidFor(`navigator story ${index}`);
const folder = (name: string): string => guidFor(`navigator folder ${name}`);

const itemTypes: Readonly<Record<string, string>> = {
  Section: 'SectionItem',
  Elevation: 'ElevationItem',
  Worksheet: 'WorksheetDrawingItem',
  Layout: 'LayoutItem',
};

const item = (
  guid: string,
  type: string,
  name: string,
  children: readonly Fields[],
  more: Fields = {},
): Fields => ({
  navigatorItem: {
    navigatorItemId: { guid },
    type,
    name,
    ...more,
    ...(children.length > 0 && { children }),
  },
});

const storyItems = ({ stories }: Project): readonly Fields[] =>
  stories
    .toReversed()
    .map(({ index, name }) =>
      item(storyItem(index), 'StoryItem', name, [], { prefix: `${index}.`, uiId: `${index}.` }),
    );

const databaseItems = ({ databases }: Project, type: string): readonly Fields[] =>
  databases
    .filter((database) => database.type === type)
    .map((database) =>
      item(itemOf(database), itemTypes[type] ?? 'UndefinedItem', database.name, [], {
        prefix: database.referenceId,
        uiId: database.referenceId,
        ...(type === 'Worksheet' && { isIndependent: true }),
      }),
    );

const views = perProject((project): readonly SavedView[] => [
  ...project.stories.map(({ index, name }) => ({
    guid: guidFor(`view of story ${index}`),
    name,
    uiId: `${index}.`,
    type: 'StoryItem',
    source: storyItem(index),
  })),
  ...project.databases
    .filter(({ type }) => type === 'Section' || type === 'Elevation')
    .map((database) => ({
      guid: guidFor(`view of ${database.guid}`),
      name: database.name,
      uiId: database.referenceId,
      type: itemTypes[database.type] ?? 'UndefinedItem',
      source: itemOf(database),
    })),
]);

const maps: Readonly<Record<string, (project: Project) => Fields>> = {
  ProjectMap: (project) =>
    item(folder('project'), 'ProjectItem', project.name, [
      item(folder('stories'), 'FolderItem', 'Stories', storyItems(project)),
      item(folder('sections'), 'FolderItem', 'Sections', databaseItems(project, 'Section')),
      item(folder('elevations'), 'FolderItem', 'Elevations', databaseItems(project, 'Elevation')),
      item(folder('worksheets'), 'FolderItem', 'Worksheets', databaseItems(project, 'Worksheet')),
      item(folder('3D'), 'FolderItem', '3D', [
        item(folder('perspective'), 'PerspectiveItem', 'Generic Perspective', []),
      ]),
    ]),
  PublicViewMap: (project) =>
    item(folder('views'), 'ProjectItem', project.name, [
      item(
        folder('drawings'),
        'FolderItem',
        'Drawings',
        views
          .of(project)
          .map(({ guid, type, name, uiId, source }) =>
            item(guid, type, name, [], { prefix: uiId, uiId, sourceNavigatorItemId: { guid: source } }),
          ),
      ),
    ]),
  LayoutBook: (project) =>
    item(folder('book'), 'BookItem', project.name, [
      item(folder('layouts'), 'SubSetItem', 'Layouts', databaseItems(project, 'Layout')),
      item(folder('masters'), 'MasterFolderItem', 'Masters', [
        item(folder('master'), 'MasterLayoutItem', 'A3 Landscape', []),
      ]),
    ]),
  PublisherSets: () => item(folder('publisher'), 'FolderItem', 'Drawings as PDF', []),
};

function rename(project: Project, guid: string, name: unknown, id: unknown): void {
  const isItem = (database: Database) => itemOf(database) === guid;
  const isStory = ({ index }: { readonly index: number }) => storyItem(index) === guid;
  if (project.databases.some(isItem)) {
    project.databases = project.databases.map((database) =>
      isItem(database)
        ? { ...database, name: textOf(name, database.name), referenceId: textOf(id, database.referenceId) }
        : database,
    );
  } else if (project.stories.some(isStory)) {
    project.stories = project.stories.map((story) =>
      isStory(story) ? { ...story, name: textOf(name, story.name) } : story,
    );
  } else if (views.of(project).some((view) => view.guid === guid)) {
    const renamed = views
      .of(project)
      .map((view) =>
        view.guid === guid ? { ...view, name: textOf(name, view.name), uiId: textOf(id, view.uiId) } : view,
      );
    views.set(project, renamed);
  } else {
    throw new Refusal(REFUSED, 'There is no such Navigator item');
  }
}

export function removeItem({ project }: Archicad, guid: string): void {
  const database = project.databases.find((listed) => itemOf(listed) === guid);
  if (database) {
    for (const element of project.elementsIn(database.guid)) project.remove(element.guid);
    project.databases = project.databases.filter((other) => other !== database);
    return;
  }
  const kept = views.of(project).filter((view) => view.guid !== guid);
  if (kept.length === views.of(project).length) {
    throw new Refusal(REFUSED, 'The Navigator item can’t be deleted');
  }
  views.set(project, kept);
}

function cloned(project: Project, source: string): SavedView {
  const database = project.databases.find((listed) => itemOf(listed) === source);
  const story = project.stories.find(({ index }) => storyItem(index) === source);
  const guid = newGuid();
  if (database) {
    const { name, referenceId, type } = database;
    return { guid, name, uiId: referenceId, type: itemTypes[type] ?? 'UndefinedItem', source };
  }
  if (story) return { guid, name: story.name, uiId: `${story.index}.`, type: 'StoryItem', source };
  throw new Refusal(REFUSED, 'Only an item of the project map can be cloned');
}

/** Commands for the trees in the Navigator. */
export const navigator: Commands = {
  GetNavigatorItemTree: ({ project }, { navigatorMapId }) => {
    const map = maps[textOf(navigatorMapId)];
    if (!map) throw new Refusal(REFUSED, 'There is no such Navigator map');
    return { navigatorItemTree: map(project) };
  },
  GetDatabaseIdFromNavigatorItemId: ({ project }, { navigatorItemIds }) => ({
    databases: each(navigatorItemIds, ({ navigatorItemId }) => {
      const itemGuid = guidOf(navigatorItemId);
      const source = views.of(project).find(({ guid }) => guid === itemGuid)?.source ?? itemGuid;
      const database = project.databases.find((listed) => itemOf(listed) === source);
      if (!database) throw new Refusal(REFUSED, 'The Navigator item has no database of its own');
      return { databaseId: { guid: database.guid } };
    }),
  }),
  RenameNavigatorItem: ({ project }, { navigatorItemId, newName, newId }) => {
    rename(project, guidOf(navigatorItemId) ?? '', newName, newId);
    return { success: true };
  },
  DeleteNavigatorItems: (archicad, { navigatorItemIds }) =>
    carryOut(navigatorItemIds, ({ navigatorItemId }) => removeItem(archicad, guidOf(navigatorItemId) ?? '')),
  CloneProjectMapItemToViewMap: ({ project }, { viewsData }) => ({
    navigatorItems: each(viewsData, ({ navigatorItemId }) => {
      const view = cloned(project, guidOf(navigatorItemId) ?? '');
      views.set(project, [...views.of(project), view]);
      return { navigatorItemId: { guid: view.guid } };
    }),
  }),
};

export const officialNavigator: Commands = {
  GetPublisherSetNames: () => ({ publisherSetNames: ['Drawings as PDF'] }),
};
