import { expect, test } from 'vitest';
import { planOf } from '../../../../plans/testing/planOf';
import type { EditorView, NavigatorItem } from '../../editorTypes';
import {
  filterNavTree,
  findCurrentNode,
  findFirstNode,
  navNodeShowsView,
  navRowLabel,
  navRowTitle,
  navTreeFromAnswer,
  navTypeTitle,
  planNavTree,
  retitleDatabaseTabs,
  storyIndexOfNode,
} from './navigatorItems';

const answer = (guid: string, fields: object = {}, ...children: object[]) => ({
  navigatorItem: { ...(guid && { navigatorItemId: { guid } }), ...fields, children },
});

const node = (fields: Partial<NavigatorItem>): NavigatorItem => {
  const made = navTreeFromAnswer(answer('id', { type: 'StoryItem' }));
  if (!made) throw new Error('no item');
  return { ...made, ...fields };
};

const names = (item: NavigatorItem | null): unknown =>
  item && (item.children.length > 0 ? [item.name, ...item.children.map(names)] : item.name);

test("wrappers are removed from Archicad's tree, and so are items without a GUID, including their children", () => {
  const story = { navigatorItemId: { guid: 's' }, type: 'StoryItem', name: '???', prefix: '2.' };
  const tree = navTreeFromAnswer(
    answer(
      'a',
      {},
      answer(
        'b',
        { type: 'UndefinedItem', name: 'Wrapper' },
        answer('c', { name: 'Project' }, story, answer('', {}, story)),
      ),
    ),
  );
  expect(tree).toMatchObject({ id: 'c', type: 'UnknownItem', name: 'Project' });
  expect(tree?.children).toEqual([
    {
      id: 's',
      type: 'StoryItem',
      name: '',
      uiId: '2.',
      prefix: '2.',
      sourceId: null,
      isIndependent: null,
      children: [],
    },
  ]);
  expect(navTreeFromAnswer(undefined)).toBeNull();
});

test("a selected row is found again in Archicad's tree, where it has another id", () => {
  const local = planNavTree(
    planOf([], {
      stories: [{ index: 0, name: 'Ground', level: 0, height: 3 }],
      databases: [{ databaseId: 'D', kind: 'Section', name: 'Section A', referenceId: 'S-01' }],
    }),
  );
  const tree = navTreeFromAnswer(
    answer(
      'root',
      { name: 'House' },
      answer('story', { type: 'StoryItem', name: 'Ground', prefix: '0.' }),
      answer('section', { type: 'SectionItem', name: 'Section A', uiId: 'S-01' }),
    ),
  );
  const idInTree = (type: string) => {
    const item = findFirstNode(local, (each) => each.type === type);
    return item && findCurrentNode(tree, item, 'ProjectMap')?.id;
  };
  expect(['StoryItem', 'SectionItem', 'PerspectiveItem'].map(idInTree)).toEqual([
    'story',
    'section',
    undefined,
  ]);
});

test("before Archicad's tree is read, stories and views are listed from the plan", () => {
  const database = (kind: string, name: string) => ({ databaseId: name, kind, name, referenceId: 'R' });
  const plan = planOf([], {
    projectName: 'House',
    stories: [-1, 0].map((index) => ({ index, name: `Story ${index}`, level: 0, height: 3 })),
    databases: [database('Worksheet', 'W'), database('Section', 'S'), database('Worksheet', 'X')],
  });
  const tree = planNavTree(plan);
  expect(names(tree)).toEqual([
    'House',
    ['Stories', 'Story 0', 'Story -1'],
    ['Worksheets', 'W', 'X'],
    ['Sections', 'S'],
    ['3D', 'Generic Perspective'],
  ]);
  expect(names(filterNavTree(tree, 'r w'))).toEqual(['House', ['Worksheets', 'W']]);
  expect(names(filterNavTree(tree, 'sections'))).toEqual(['House', 'Sections']);
  expect(filterNavTree(tree, 'nothing')).toBeNull();
});

test.each<[Partial<NavigatorItem>, label: string, title: string]>([
  [{ uiId: '2', prefix: '2', name: 'Attic' }, '2. Attic', '2 Attic'],
  [{ uiId: '2.', prefix: '2.', name: 'Attic' }, '2. Attic', '2. Attic'],
  [{ uiId: 'A', prefix: '2', name: 'Attic' }, 'A Attic', 'A Attic'],
  [
    { type: 'WorksheetDrawingItem', uiId: 'W-01', name: 'Site', isIndependent: true },
    'W-01 Site (Independent)',
    'W-01 Site',
  ],
  [{ type: 'WorksheetDrawingItem', name: 'Site (Drawing)', isIndependent: false }, 'Site (Drawing)', 'Site'],
  [{ type: 'WorksheetDrawingItem', name: 'Site' }, 'Site', 'Site'],
  [{ type: 'SectionItem', uiId: 'S', name: 'S' }, 'S', 'S S'],
])('the item %j is shown as "%s", and its tab as "%s"', (fields, label, title) => {
  expect([navRowLabel(node(fields), 'ProjectMap'), navRowTitle(node(fields))]).toEqual([label, title]);
});

test('a story item without a number matches no floor plan', () => {
  expect(storyIndexOfNode(node({ prefix: '-1.' }))).toBe(-1);
  const view: EditorView = { id: 'plan:0', kind: 'plan', title: '', story: 0 };
  expect(navNodeShowsView(node({ uiId: '0.' }), view)).toBe(true);
  expect(navNodeShowsView(node({}), view)).toBe(false);
  expect(navTypeTitle(node({ type: 'WorksheetDrawingItem' }))).toBe('Worksheet Drawing');
});

test('tabs are renamed when a tree has been read, and tabs opened from the local tree are linked to its items', () => {
  const worksheet = { type: 'WorksheetDrawingItem', uiId: 'W-01', name: 'Plan (Independent)' };
  const root = node({ type: 'ProjectItem', children: [node({ ...worksheet, id: 'row' })] });
  const tab = { id: 'db:w', kind: 'database', dbKind: 'Worksheet', databaseId: 'w' } as const;
  const local: EditorView = { ...tab, title: 'W-01 Plan', navItemId: 'local:db:w' };
  const [bound] = retitleDatabaseTabs([local], root, 'ProjectMap');
  expect(bound).toEqual({ ...local, navItemId: 'row', titleRow: 'row' });
  expect(bound && navNodeShowsView(node({ id: 'row' }), bound)).toBe(true);

  const views = bound ? [bound] : [];
  expect(retitleDatabaseTabs(views, root, 'ProjectMap')).toBe(views);
  const renamed = { ...root, children: [node({ ...worksheet, id: 'row', name: 'Site' })] };
  expect(retitleDatabaseTabs(views, renamed, 'PublicViewMap')).toMatchObject([{ title: 'W-01 Site' }]);
  expect(findFirstNode(renamed, ({ name }) => name === 'Site')?.id).toBe('row');
});
