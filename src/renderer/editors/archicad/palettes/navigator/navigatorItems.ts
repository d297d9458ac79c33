import { guidOf } from '../../../../../shared/cad/archicad/guids';
import type { PlanDocument, PlanStory, ViewDatabase } from '../../../../../shared/cad/plan';
import { foldedText } from '../../../../../shared/foldedText';
import { isRecord } from '../../../../../shared/isRecord';
import { textOr } from '../../../../../shared/read';
import type { EditorView, NavigatorItem, NavigatorMapId } from '../../editorTypes';

/** Converts the trees of Archicad's Navigator, and creates the texts of their rows. */

const LOCAL = 'local:';
const LOCAL_DATABASE = `${LOCAL}db:`;
const VIEW_SUFFIX = / \((?:Independent|Drawing|Auto-rebuild Model)\)$/;

/** Item types that open in a tab of the editor. */
export const OPENABLE_ITEM_TYPES: ReadonlySet<string> = new Set([
  'StoryItem',
  'SectionItem',
  'ElevationItem',
  'InteriorElevationItem',
  'DetailDrawingItem',
  'WorksheetDrawingItem',
  'DocumentFrom3DItem',
  'PerspectiveItem',
  'AxonometryItem',
  'CameraItem',
  'LayoutItem',
  'MasterLayoutItem',
  'DrawingItem',
]);

/** Item types that show the 3D model. */
export const MODEL_ITEM_TYPES: ReadonlySet<string> = new Set([
  'PerspectiveItem',
  'AxonometryItem',
  'CameraItem',
]);

/** Returns null for an entry without a GUID. Its children are omitted, too. */
function itemFromAnswer(entry: unknown): NavigatorItem | null {
  const item = isRecord(entry) && 'navigatorItem' in entry ? entry.navigatorItem : entry;
  const id = isRecord(item) && guidOf(item.navigatorItemId);
  if (!id) return null;
  const name = textOr(item.name, '');
  const prefix = textOr(item.prefix, '');
  return {
    id,
    type: textOr(item.type, '') || 'UnknownItem',
    name: name === '???' ? '' : name,
    uiId: textOr(item.uiId, '') || prefix,
    prefix,
    sourceId: guidOf(item.sourceNavigatorItemId),
    isIndependent: typeof item.isIndependent === 'boolean' ? item.isIndependent : null,
    children: Array.isArray(item.children)
      ? item.children.flatMap((child: unknown) => itemFromAnswer(child) ?? [])
      : [],
  };
}

/** Removes the nameless items that Archicad wraps around a map. */
export function navTreeFromAnswer(tree: unknown): NavigatorItem | null {
  let root = itemFromAnswer(tree);
  while (root?.children.length === 1 && (root.name === '' || root.type === 'UndefinedItem')) {
    root = root.children[0] ?? null;
  }
  return root;
}

const DATABASE_KINDS: Readonly<Record<string, readonly [folder: string, type: string]>> = {
  Section: ['Sections', 'SectionItem'],
  Elevation: ['Elevations', 'ElevationItem'],
  InteriorElevation: ['Interior Elevations', 'InteriorElevationItem'],
  Detail: ['Details', 'DetailDrawingItem'],
  Worksheet: ['Worksheets', 'WorksheetDrawingItem'],
  DocumentFrom3D: ['3D Documents', 'DocumentFrom3DItem'],
  Layout: ['Layouts', 'LayoutItem'],
};

function localItem(
  id: string,
  type: string,
  name: string,
  uiId = '',
  children: readonly NavigatorItem[] = [],
): NavigatorItem {
  return { id: LOCAL + id, type, name, uiId, prefix: '', sourceId: null, isIndependent: null, children };
}

/** Returns a Project Map based on the plan, for use until Archicad's own has been read. */
export function planNavTree({ projectName, stories, databases = [] }: PlanDocument): NavigatorItem {
  const storyItems = stories
    .toSorted((a, b) => b.index - a.index)
    .map(({ index, name }) => localItem(`story:${index}`, 'StoryItem', name, String(index)));
  const folders = new Map<string, ViewDatabase[]>();
  for (const database of databases) {
    folders.set(database.kind, [...(folders.get(database.kind) ?? []), database]);
  }
  return localItem('root', 'ProjectItem', projectName, '', [
    localItem('stories', 'FolderItem', 'Stories', '', storyItems),
    ...[...folders].map(([kind, listed]) => {
      const [folder, type] = DATABASE_KINDS[kind] ?? [kind, 'SectionItem'];
      const items = listed.map(({ databaseId, name, referenceId }) =>
        localItem(`db:${databaseId}`, type, name, referenceId ?? ''),
      );
      return localItem(`folder:${kind}`, 'FolderItem', folder, '', items);
    }),
    localItem('3dfolder', 'FolderItem', '3D', '', [
      localItem('3d', 'PerspectiveItem', 'Generic Perspective'),
    ]),
  ]);
}

/** Returns the first item that passes the test, with parents before children. */
export function findFirstNode(
  root: NavigatorItem | null,
  test: (item: NavigatorItem) => boolean,
): NavigatorItem | null {
  if (!root || test(root)) return root;
  for (const child of root.children) {
    const found = findFirstNode(child, test);
    if (found) return found;
  }
  return null;
}

export function findNode(root: NavigatorItem | null, id: string | null): NavigatorItem | null {
  return id === null ? null : findFirstNode(root, (item) => item.id === id);
}

/**
 * Returns an item that the user has selected as it is in the current tree. An item of the local tree is found
 * by its label, because Archicad's own tree has other ids.
 */
export function findCurrentNode(
  root: NavigatorItem | null,
  item: NavigatorItem,
  map: NavigatorMapId,
): NavigatorItem | null {
  const label = navRowLabel(item, map);
  const isSame = (other: NavigatorItem) => other.type === item.type && navRowLabel(other, map) === label;
  return findNode(root, item.id) ?? (isLocalNode(item) ? findFirstNode(root, isSame) : null);
}

/** Returns the items that match a text, with their parents. `query` must come from `foldedText`. */
export function filterNavTree(root: NavigatorItem | null, query: string): NavigatorItem | null {
  if (!root || query === '') return root;
  const children = root.children.flatMap((child) => filterNavTree(child, query) ?? []);
  const matches = foldedText(`${root.uiId} ${root.name}`).includes(query);
  return matches || children.length > 0 ? { ...root, children } : null;
}

export const isLocalNode = ({ id }: NavigatorItem): boolean => id.startsWith(LOCAL);

/** Returns the database that an item of the local tree represents, or null. */
export function localDatabaseId({ id }: Pick<NavigatorItem, 'id'>): string | null {
  return id.startsWith(LOCAL_DATABASE) ? id.slice(LOCAL_DATABASE.length) : null;
}

const isFolderOf = ({ name, children }: NavigatorItem, folder: string, type: string): boolean =>
  name === folder || children[0]?.type === type;

export const isStoriesFolder = (item: NavigatorItem): boolean =>
  !OPENABLE_ITEM_TYPES.has(item.type) && isFolderOf(item, 'Stories', 'StoryItem');

export const isWorksheetsFolder = (item: NavigatorItem): boolean =>
  !OPENABLE_ITEM_TYPES.has(item.type) && isFolderOf(item, 'Worksheets', 'WorksheetDrawingItem');

/** Whether a worksheet was created with a marker on a plan. It is deleted together with that marker. */
export function isMarkedWorksheet({ type, isIndependent }: NavigatorItem, map: NavigatorMapId): boolean {
  return map === 'ProjectMap' && type === 'WorksheetDrawingItem' && isIndependent === false;
}

/** Returns NaN for items that aren't stories. */
export function storyIndexOfNode({ prefix, uiId }: NavigatorItem): number {
  const text = (prefix || uiId).replace(/\.$/, '').trim();
  return text === '' ? Number.NaN : Number(text);
}

/** Returns the story of an item in the Navigator. */
export function storyOfNode(item: NavigatorItem, stories: readonly PlanStory[]): PlanStory | undefined {
  const index = storyIndexOfNode(item);
  return stories.find((story) => story.index === index) ?? stories.find(({ name }) => name === item.name);
}

export function navRowLabel(item: NavigatorItem, map: NavigatorMapId): string {
  const { type, uiId, prefix, name, isIndependent } = item;
  const isStoryNumber = type === 'StoryItem' && uiId !== '' && (prefix === '' || prefix === uiId);
  const id = isStoryNumber && !uiId.endsWith('.') ? `${uiId}.` : uiId;
  const isDrawing = type === 'WorksheetDrawingItem' || type === 'DetailDrawingItem';
  const suffix =
    map === 'ProjectMap' && isDrawing && isIndependent
      ? ' (Independent)'
      : isMarkedWorksheet(item, map)
        ? ' (Drawing)'
        : '';
  const label = name.endsWith(suffix) ? name : name + suffix;
  return id === '' || id === name ? label : `${id} ${label}`;
}

export const stripViewSuffix = (name: string): string => name.replace(VIEW_SUFFIX, '');

/** Returns the title for the tab of an item. */
export function navRowTitle({ uiId, name }: NavigatorItem): string {
  return [uiId, stripViewSuffix(name)].filter(Boolean).join(' ');
}

/** Inserts spaces between words: "RadialDimension" becomes "Radial Dimension". */
export const spacedWords = (name: string): string => name.replace(/([a-z])([A-Z])/g, '$1 $2');

export const navTypeTitle = ({ type }: NavigatorItem): string => spacedWords(type.replace(/Item$/, ''));

export function navNodeShowsView(item: NavigatorItem, view: EditorView): boolean {
  switch (view.kind) {
    case 'plan':
      return item.type === 'StoryItem' && storyIndexOfNode(item) === view.story;
    case '3d':
      return item.type === 'PerspectiveItem';
    case 'database':
      return (
        (view.navItemId !== undefined && (item.id === view.navItemId || item.sourceId === view.navItemId)) ||
        localDatabaseId(item) === view.databaseId
      );
    default:
      return view satisfies never;
  }
}

/** Updates the titles of tabs from a newly read tree. Returns the same array if nothing has changed. */
export function retitleDatabaseTabs(
  views: readonly EditorView[],
  root: NavigatorItem,
  map: NavigatorMapId,
): readonly EditorView[] {
  const retitled = views.map((view) => {
    if (view.kind !== 'database') return view;
    const isLocal = view.navItemId?.startsWith(LOCAL) === true;
    if (isLocal && map !== 'ProjectMap' && map !== 'LayoutBook') return view;
    const row = isLocal
      ? findFirstNode(root, (item) => OPENABLE_ITEM_TYPES.has(item.type) && navRowTitle(item) === view.title)
      : findNode(root, view.titleRow ?? view.navItemId ?? null);
    if (!row) return view;
    const title = navRowTitle(row) || view.title;
    if (isLocal) return { ...view, title, navItemId: row.sourceId ?? row.id, titleRow: row.id };
    return title === view.title ? view : { ...view, title };
  });
  return retitled.some((view, at) => view !== views[at]) ? retitled : views;
}
