import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadOpsResult } from '../../../../../shared/cad/archicad/operations';
import type { ViewDrawing } from '../../../../../shared/cad/plan';
import { type FakeDolva, fakeDolva } from '../../../../dev/fakeDolva';
import { planOf } from '../../../../plans/testing/planOf';
import type { ArchicadEditorStore, ArchicadEdits, NavigatorItem } from '../../editorTypes';
import { createArchicadEditorStore } from '../../store/createArchicadEditorStore';
import { followNavigator } from './followNavigator';
import { NO_ITEM } from './navigatorEntries';

const SRC = '/house.pln';
const STORIES = [0, 1].map((index) => ({ index, name: `Story ${index}`, level: 3 * index, height: 3 }));

let store: ArchicadEditorStore;
let navigator: ReturnType<typeof followNavigator>;
let fake: FakeDolva;
let answers: Record<string, unknown>;
let drawn: ((view: Partial<ViewDrawing>) => void)[];
const runEdit = vi.fn<ArchicadEdits['runEdit']>();
const state = () => store.getState();
const openIds = () => state().openViews.map(({ id }) => id);

const item = (type: string, fields: Partial<NavigatorItem> = {}): NavigatorItem => ({
  ...NO_ITEM,
  id: type,
  type,
  ...fields,
});

beforeEach(() => {
  answers = {};
  drawn = [];
  fake = fakeDolva({
    archicad: {
      call: async ({ command }) => {
        const result = answers[command];
        return result ? { ok: true, result } : { ok: false, code: 'failed', message: `No ${command}` };
      },
    },
    models: {
      readArchicadView: () =>
        new Promise((done) =>
          drawn.push((view) => done({ ok: true, cached: false, view: view as ViewDrawing })),
        ),
    },
  });
  globalThis.dolva = fake.api;
  store = createArchicadEditorStore(SRC);
  state().setPlan(planOf([], { stories: STORIES, activeStory: 0 }), null);
  runEdit.mockReset().mockResolvedValue({ status: 'waiting' });
  // The Navigator uses no other methods of `ArchicadEdits`.
  navigator = followNavigator(store, { runEdit } as unknown as ArchicadEdits, () => true);
});

afterEach(() => navigator.end());

test('items open in tabs: stories by number or name, 3D views in the 3D tab, others by database', async () => {
  await navigator.open(item('StoryItem', { prefix: '1.' }));
  expect(state().activeViewId).toBe('plan:1');
  await navigator.open(item('StoryItem', { uiId: '7', name: 'Story 0' }));
  expect(state().activeViewId).toBe('plan:0');
  await navigator.open(item('CameraItem'));
  expect(state().activeViewId).toBe('3d');

  answers.GetDatabaseIdFromNavigatorItemId = { databases: [{ databaseId: { guid: 'S' } }] };
  await navigator.open(
    item('SectionItem', { uiId: 'S-1', name: 'Long (Auto-rebuild Model)', sourceId: 'x' }),
  );
  expect(state().openViews.at(-1)).toMatchObject({
    id: 'db:S',
    title: 'S-1 Long',
    dbKind: 'Section',
    navItemId: 'x',
    titleRow: 'SectionItem',
  });
  expect(fake.calls.at(-2)?.args[0]).toMatchObject({
    parameters: { navigatorItemIds: [{ navigatorItemId: { guid: 'x' } }] },
  });
});

test('a view is read when it is shown, and once more if it was requested again while it was being read', async () => {
  const view = { kind: 'database', title: '', navItemId: 'nav' } as const;
  state().setSelected(['a']);
  state().openView({ ...view, id: 'db:w', databaseId: 'w', dbKind: 'Worksheet' });
  expect(state()).toMatchObject({ selected: [] });
  expect(drawn).toHaveLength(1);
  state().staleDatabases();
  navigator.rebuild(item('WorksheetDrawingItem', { id: 'nav' }));
  expect(drawn).toHaveLength(1);
  drawn[0]?.({ name: 'First' });
  await vi.waitFor(() => expect(drawn).toHaveLength(2));
  expect(state().databases.get('w')).toMatchObject({ status: 'ready', view: { name: 'First' } });
  drawn[1]?.({ name: 'Second' });
  await vi.waitFor(() => expect(state().databases.get('w')?.view?.name).toBe('Second'));
  expect(drawn).toHaveLength(2);

  // A worksheet is read again when it is shown, even if no change was reported.
  state().activateView('plan:0');
  state().activateView('db:w');
  expect(drawn).toHaveLength(3);
});

test('a tree that was read stays visible when Archicad does not respond', async () => {
  await navigator.loadTree('LayoutBook');
  expect(state().navTrees.get('LayoutBook')).toEqual({ status: 'error', message: 'No GetNavigatorItemTree' });
  answers.GetNavigatorItemTree = { navigatorItemTree: { navigatorItemId: { guid: 'r' }, name: 'Book' } };
  state().bumpNavRevision();
  await vi.waitFor(() => expect(state().navTrees.get('LayoutBook')?.root?.name).toBe('Book'));
  answers = {};
  await navigator.loadTree('LayoutBook');
  expect(state().navTrees.get('LayoutBook')?.status).toBe('ready');
});

test("a story is renamed only if Archicad's list of stories can be read, whatever number it has by then", async () => {
  const story = { index: 1, name: 'Story 1', level: 3, height: 3, ifcId: 'one' };
  expect(await navigator.renameStory(story, 'Attic')).toBe(false);
  expect(runEdit).not.toHaveBeenCalled();
  const inserted = { ...story, name: 'New', ifcId: 'new' };
  answers.GetStories = { stories: [inserted, { ...story, index: 2, dispOnSections: false }] };
  await navigator.renameStory(story, 'Attic');
  expect(runEdit.mock.calls[0]?.[0]).toMatchObject({
    stories: [
      { index: 1, name: 'New', level: 3, dispOnSections: true },
      { index: 2, name: 'Attic', level: 3, dispOnSections: false },
    ],
  });
});

test('deleting a layout closes its tab, even if it is the last one', async () => {
  state().openView({
    id: 'db:l',
    kind: 'database',
    title: '',
    databaseId: 'l',
    dbKind: 'Layout',
    navItemId: 'nav',
  });
  state().closeView('plan:0');
  state().closeView('3d');
  runEdit.mockResolvedValue({ status: 'done', reply: {} as ArchicadOpsResult });
  navigator.remove(item('LayoutItem', { id: 'nav', name: 'Plans' }), 'LayoutBook');
  expect(state().confirm?.title).toBe('Delete “Plans”?');
  await state().confirm?.onConfirm();
  expect(openIds()).toEqual(['plan:0']);
});
