import { expect, test } from 'vitest';
import type { ArchicadLiveState } from '../../../../../shared/cad/archicad/link';
import { planOf } from '../../../../plans/testing/planOf';
import type { ArchicadEditor, NavigatorItem, NavigatorMapId } from '../../editorTypes';
import { createArchicadEditorStore } from '../../store/createArchicadEditorStore';
import { type NavigatorMenu, NO_ITEM, navItemMenu, navigatorTools } from './navigatorEntries';

const STORIES = [0, 1, 2].map((index) => ({ index, name: '', level: 3 * index, height: 3 }));

function placeIn(map: NavigatorMapId, { stories = STORIES, version = '1.7.4-dolva.8' } = {}) {
  const store = createArchicadEditorStore('/house.pln');
  store.getState().setPlan(planOf([], { stories, activeStory: 0 }), null);
  // The entries only use this part of the connection's state.
  store.getState().setLive({ addon: { version } } as ArchicadLiveState);
  // The test chooses no entry, so no other part of the editor is needed.
  const editor = { store } as ArchicadEditor;
  return { editor, map, isRoot: false, collapse() {}, rename() {} };
}

const item = (type: string, fields: Partial<NavigatorItem> = {}): NavigatorItem => ({
  ...NO_ITEM,
  id: 'item',
  type,
  ...fields,
});

const story = (index: number) => item('StoryItem', { uiId: `${index}.` });

/** Returns the refusals of a menu, keyed by label. Entries without a rule of their own are omitted. */
const refusals = (menu: NavigatorMenu) =>
  Object.fromEntries(
    menu.flatMap((entry) =>
      entry === 'separator' || entry.refusal === undefined ? [] : [[entry.command.label, entry.refusal]],
    ),
  );

test('only the top and bottom stories can be deleted, and one story always remains', () => {
  const deletion = (index: number, stories = STORIES) =>
    refusals(navItemMenu(story(index), placeIn('ProjectMap', { stories })))['Delete this Story'];
  expect([deletion(0), deletion(2)]).toEqual([null, null]);
  expect(deletion(1)).toMatch('top or bottom only');
  expect(deletion(0, STORIES.slice(0, 1))).toBe('a project keeps at least one story');
});

test('the commands for a worksheet depend on its marker and on the version of the plugin', () => {
  const worksheet = item('WorksheetDrawingItem', { isIndependent: true });
  expect(refusals(navItemMenu(worksheet, placeIn('ProjectMap')))).toEqual({
    Duplicate: null,
    'Rename Worksheet…': null,
    'Delete Worksheet': null,
    Rebuild: 'open it in a tab first',
  });
  const marked = navItemMenu(
    { ...worksheet, isIndependent: false },
    placeIn('ProjectMap', { version: '1.7.4-dolva.6' }),
  );
  expect(refusals(marked)).toMatchObject({
    'Rename Worksheet…': expect.stringContaining('has a marker'),
    'Delete Worksheet': 'delete its marker on the floor plan',
  });
  const local = navItemMenu({ ...worksheet, id: 'local:db:w' }, placeIn('ProjectMap'));
  expect(refusals(local)).toMatchObject({ Duplicate: 'needs the project open in Archicad' });
  expect(JSON.stringify(local)).not.toMatch(/Delete|Save Current/);
});

test('a section can be deleted only in the View Map', () => {
  const labels = (map: NavigatorMapId) => JSON.stringify(navItemMenu(item('SectionItem'), placeIn(map)));
  expect(labels('ProjectMap')).not.toContain('Delete Section');
  expect(labels('PublicViewMap')).toContain('Delete Section');
  expect(navItemMenu(item('SectionItem'), placeIn('PublisherSets'))).toEqual([]);
});

test('the buttons below the tree depend on the selected item', () => {
  const tools = (selected: NavigatorItem | null) =>
    navigatorTools(selected, placeIn('ProjectMap')).map(({ command, isIdle }) => [command.label, !isIdle]);
  expect(tools(story(0))[0]).toEqual(['Create New Story…', true]);
  expect(tools(null)[0]).toEqual(['New Independent Worksheet…', true]);
  expect(tools(item('SectionItem'))[0]).toEqual(['New Independent Worksheet…', false]);
});
