import { beforeEach, expect, test } from 'vitest';
import type {
  ArchicadLiveEvent,
  ArchicadLiveState,
  ArchicadPlanPatch,
} from '../../../../shared/cad/archicad/link';
import type { ViewDrawing } from '../../../../shared/cad/plan';
import { planDoor, planElement, planOf } from '../../../plans/testing/planOf';
import type { ArchicadEditorState, ArchicadEditorStore, EditSpec, SentEdit } from '../editorTypes';
import { createArchicadEditorStore } from './createArchicadEditorStore';
import {
  activePlan,
  drawingWarnings,
  isSending,
  liveWriteBlock,
  selectionEchoActive,
  unsentReason,
} from './readers';

const story = (index: number) => ({ index, name: `Story ${index}`, level: 3 * index, height: 3 });
const WALLS = ['a', 'b', 'c'].map((guid) => planElement('Wall', guid));
const PLAN = planOf(WALLS, { stories: [story(0), story(1)], activeStory: 1 });

let store: ArchicadEditorStore;
const state = () => store.getState();
const openIds = () => state().openViews.map(({ id }) => id);

const patch = (changes: Partial<ArchicadPlanPatch>): ArchicadPlanPatch => ({
  path: '/house.pln',
  elements: [],
  removed: [],
  pendingPolygons: 0,
  reach: { from: null, to: null },
  ...changes,
});

beforeEach(() => {
  store = createArchicadEditorStore('/house.pln');
  state().setPlan(PLAN, null);
});

test('a plan opens with its active story, and tabs and selection remain when it is read again', () => {
  expect(openIds()).toEqual(['plan:1', '3d']);
  state().openView({ id: 'plan:0', kind: 'plan', title: 'Story 0', story: 0 });
  state().pickMany(['a', 'b'], false);

  state().setPlan({ ...PLAN, elements: WALLS.slice(1) }, null);
  expect(openIds()).toEqual(['plan:1', '3d', 'plan:0']);
  expect(state()).toMatchObject({ activeViewId: 'plan:0', selected: ['b'] });

  state().setPlan({ ...PLAN, stories: [story(5)] }, null);
  expect(openIds()).toEqual(['plan:5', '3d']);
});

test('a drawing that could not be updated shows a warning', () => {
  const prepared = { status: 'ready', app: 'archicad', path: '/plan', warning: 'Showing the last plan.' };
  state().setPlan({ ...PLAN, warnings: ['Showing the last plan.', 'Boxes unavailable'] }, prepared);
  expect(drawingWarnings(state())).toBe('Showing the last plan.\nBoxes unavailable');
  const section = {
    id: 'db:s',
    kind: 'database',
    title: 'Section',
    databaseId: 's',
    dbKind: 'Section',
  } as const;
  state().openView(section);
  expect(drawingWarnings(state())).toBe('');
  state().setDatabase('s', { status: 'error', message: 'Archicad could not draw this view' });
  // Without a drawing, the message is shown in the middle of the view instead.
  expect(drawingWarnings(state())).toBe('');
  const view = { elements: [] } as unknown as ViewDrawing;
  state().setDatabase('s', { status: 'ready', view, message: 'Showing this view as it was last read' });
  expect(drawingWarnings(state())).toBe('Showing this view as it was last read');
});

test('the tab of a deleted story is closed, and another story is opened instead', () => {
  state().applyPatch(patch({ stories: [story(0)] }));
  expect(openIds()).toEqual(['plan:0', '3d']);
  expect(state().activeViewId).toBe('plan:0');
  // The user may close all plans and work in 3D only.
  state().closeView('plan:0');
  state().applyPatch(patch({}));
  expect(openIds()).toEqual(['3d']);
});

test('everything stays on its story if Archicad numbers the stories anew', () => {
  const named = (ifcId: string, index: number) => ({ ...story(index), name: ifcId, ifcId });
  state().setPlan({ ...PLAN, stories: [named('ground', 0), named('upper', 1)] }, null);
  const line = [
    { x: 0, y: 0 },
    { x: 1, y: 0 },
  ] as const;
  state().addGuide(1, line);
  state().showStoryIn3d(1);
  state().applyPatch(patch({ stories: [named('ground', 0), named('new', 1), named('upper', 2)] }));
  expect(state()).toMatchObject({ activeViewId: 'plan:2', story3d: 2, guides: new Map([[2, [line]]]) });
  state().setPlan({ ...PLAN, stories: [named('upper', 0)] }, null);
  expect(openIds()).toEqual(['plan:0', '3d']);
  expect(state().openViews[0]).toMatchObject({ title: 'upper', story: 0 });
});

test('closing the active tab activates its neighbour, and the last tab is replaced by a plan', () => {
  state().openView({ id: 'plan:0', kind: 'plan', title: 'Story 0', story: 0 });
  state().activateView('3d');
  state().closeView('3d');
  expect(state().activeViewId).toBe('plan:0');
  state().closeView('plan:0');
  expect(state().activeViewId).toBe('plan:1');
  state().closeView('plan:1');
  expect(openIds()).toEqual(['plan:1']);
});

const sentEdit = (id: string, spec: EditSpec, ...ids: string[]): SentEdit => ({
  ...{ id, spec, ids, label: '', createdAt: 0, databaseId: null, revision: null },
});
const DRAG = { op: 'ac.move', by: [1, 0, 0] } as const;
const sentIds = () => state().sent.map(({ id }) => id);
const settle = (id: string, revisionAfter: string, ...created: string[]) =>
  state().settleSent(id, { revisionAfter, created, failed: [] });

test('a patch replaces what was drawn in advance for its elements', () => {
  const create = { op: 'create', label: '', kind: 'Wall', items: [{}], story: 0, ghost: [] } as const;
  for (const key of ['made', 'waiting']) state().addSent(sentEdit(key, { ...create, key }));
  settle('made', 's.2.x', 'd');
  state().setSelected(['a', 'b', 'c']);
  state().addSent(sentEdit('deletion', { op: 'ac.delete' }, 'b'));
  expect(state().selected).toEqual(['a', 'c']);
  state().addSent(sentEdit('drag', DRAG, 'a'));
  for (const id of ['deletion', 'drag']) settle(id, 's.2.x');

  state().applyPatch(patch({ elements: [planElement('Wall', 'd')], removed: ['b', 'c'] }));
  expect([sentIds(), state().selected]).toEqual([['waiting', 'drag'], ['a']]);
  state().applyPatch(patch({ elements: [planElement('Wall', 'a')] }));
  expect(sentIds()).toEqual(['waiting']);
  expect(state().plan?.elements.map(({ guid }) => guid)).toEqual(['a', 'd']);
});

test('each movement is drawn until a patch contains it', () => {
  const drawn = () => state().sent.flatMap(({ id, ids }) => (ids.length > 0 ? id : []));
  const patchTo = (to: string, ...ids: string[]) =>
    state().applyPatch(
      patch({ elements: ids.map((id) => planElement('Wall', id)), reach: { from: null, to } }),
    );
  state().addSent(sentEdit('first', DRAG, 'a'));
  state().addSent(sentEdit('second', DRAG, 'a'));
  state().addSent(sentEdit('other', DRAG, 'b'));
  // The patch arrives before the response to the first movement, and Archicad hasn't done the second one.
  patchTo('s.1.x', 'a');
  expect(drawn()).toEqual(['second', 'other']);
  expect(isSending(state())).toBe(true);
  settle('first', 's.1.x');
  settle('second', 's.3.x');
  patchTo('s.2.x', 'a');
  expect(sentIds()).toEqual(['second', 'other']);
  patchTo('s.3.x', 'a');
  expect(sentIds()).toEqual(['other']);
});

test('the revision never decreases within a session', () => {
  const live = { state: 'live', revision: 's1.17.aa' } as ArchicadLiveState;
  state().setLive(live);
  const after = (revision: string) => {
    state().noteEvent({ revision } as ArchicadLiveEvent);
    return state().live?.revision;
  };
  expect(after('s1.9.bb')).toBe('s1.17.aa');
  expect(after('s1.18.cc')).toBe('s1.18.cc');
  expect(after('s2.1.dd')).toBe('s2.1.dd');
});

test('the tabs of deleted worksheets are closed, and a plan opens if no tab remains', () => {
  const worksheet = { kind: 'database', dbKind: 'Worksheet', title: 'Old' } as const;
  for (const id of ['w1', 'w2']) state().openView({ ...worksheet, id: `db:${id}`, databaseId: id });
  state().closeView('plan:1');
  state().closeView('3d');
  state().setDatabaseList([{ databaseId: 'w2', kind: 'Worksheet', name: 'Details', referenceId: 'WS-2' }]);
  expect(state().openViews).toMatchObject([{ id: 'db:w2', title: 'WS-2 Details' }]);
  state().setDatabaseList([]);
  expect(openIds()).toEqual(['plan:1']);
});

test('a worksheet is provided as a plan, which remains the same object until something changes', () => {
  const view = { name: 'Details', scale: 20, editable: true, elements: WALLS } as unknown as ViewDrawing;
  state().openView({ id: 'db:w', kind: 'database', dbKind: 'Worksheet', title: '', databaseId: 'w' });
  expect(activePlan(state())).toBe(PLAN);
  state().setDatabase('w', { status: 'ready', view });
  const shown = activePlan(state());
  expect(shown).toMatchObject({ elements: WALLS, stories: [{ name: 'Details', viewScale: 20 }] });
  expect(activePlan(state())).toBe(shown);

  // Only elements that no longer exist are removed from the selection.
  state().setSelected(['a', 'b']);
  state().setDatabase('w', { status: 'ready', view: { ...view, elements: WALLS.slice(1) } });
  expect(state().selected).toEqual(['b']);
});

test("Archicad's echo of a selection is recognised by its elements", () => {
  const isEcho = (ids: readonly string[]) => selectionEchoActive(state(), ids);
  expect(isEcho([])).toBe(false);
  state().holdSelectionEcho(['a', 'b']);
  expect([isEcho(['a']), isEcho([]), isEcho(['a', 'c'])]).toEqual([true, true, false]);
  state().holdSelectionEcho(null);
  expect(isEcho(['c'])).toBe(true);
});

test('if edits are not possible, the reason is given', () => {
  const live = { state: 'live', tracking: false, message: 'Reading', addonProblem: null };
  const blockOf = (changes: Partial<ArchicadLiveState>) =>
    liveWriteBlock({ ...live, ...changes } as ArchicadEditorState['live']);
  expect(blockOf({})).toBe('Reading');
  expect(blockOf({ addonProblem: 'Update it' })).toBe('Update it');
  expect(blockOf({ tracking: true })).toBeNull();
  expect(liveWriteBlock(null)).toMatch(/not following/);
  const message = 'The project is not open in Archicad, so edits there are not followed. Use Refresh.';
  const away = { ...live, state: 'offline', message } as ArchicadEditorState['live'];
  expect(unsentReason(away)).toBe('not done. The project is not open in Archicad.');
});

test('changing the view releases the picked hole, so that Delete cannot remove something invisible', () => {
  const hole = { id: 'a', contour: 1, at: { x: 0, y: 0 } };
  const leave = (leaveView: () => void) => {
    state().pickHole(hole);
    leaveView();
    return state().pickedHole;
  };
  const ground = { id: 'plan:0', kind: 'plan', title: 'Story 0', story: 0 } as const;
  expect(leave(() => state().openView(ground))).toBeNull();
  expect(leave(() => state().activateView('plan:1'))).toBeNull();
  expect(leave(() => state().closeView('plan:1'))).toBeNull();
});

test('the panel that was opened last is in front and receives the focus once', () => {
  const panels = () => [state().panels, state().panelToFocus];
  state().openPanel('options');
  state().openPanel('solids');
  state().openPanel('options');
  expect(panels()).toEqual([['solids', 'options'], 'options']);
  state().raisePanel('options');
  expect(panels()).toEqual([['solids', 'options'], null]);
  state().closePanel('options');
  expect(panels()).toEqual([['solids'], null]);
});

test('values entered in a dialog are discarded with it', () => {
  state().openDialog({ id: 'command', command: 'file.projectNotes' });
  state().enter('notes', { city: 'Lindau' });
  state().enter('form', { name: 'North' });
  state().enter('form', null);
  expect(state().entered).toEqual({ notes: { city: 'Lindau' } });
  state().openDialog({ id: 'elevate' });
  expect(state()).toMatchObject({ dialog: { id: 'elevate' }, entered: {} });
});

test('hidden layers stay hidden under a new number, and a reused number hides no other layer', () => {
  const layers = (...guids: string[]) =>
    guids.map((guid, index) => ({ index, guid, name: guid, hidden: false }));
  state().setPlan({ ...PLAN, layers: layers('Walls', 'Roofs', 'Zones') }, null);
  state().toggleLayer(1);
  state().toggleLayer(2);
  state().applyPatch(patch({ attributes: { layers: layers('Zones', 'Site', 'Walls') } }));
  expect(state().hiddenLayers).toEqual([0]);
});

test('elements are deselected when their layer is hidden here or in Archicad, with the openings of their walls', () => {
  const layers = (...hidden: readonly boolean[]) =>
    hidden.map((isHidden, index) => ({ index, guid: `layer ${index}`, name: '', hidden: isHidden }));
  const elements = [
    planElement('Wall', 'a', { layer: 1 }),
    { ...planDoor('in a', 'a', 1), layer: 0 },
    planElement('Object', 'b', { layer: 2 }),
    planElement('Object', 'c', { layer: 0 }),
  ];
  state().setPlan({ ...PLAN, elements, layers: layers(false, false, false) }, null);
  state().setSelected(['a', 'in a', 'b', 'c'], 'archicad');
  state().toggleLayer(1);
  expect(state()).toMatchObject({ selected: ['b', 'c'], selectionSource: 'editor' });
  state().applyPatch(patch({ attributes: { layers: layers(false, false, true) } }));
  expect(state().selected).toEqual(['c']);
  state().setSelected(['b', 'c', 'copy'], 'archicad');
  expect(state()).toMatchObject({ selected: ['c', 'copy'], selectionSource: 'archicad' });
  state().applyPatch(patch({ elements: [planElement('Object', 'copy', { layer: 1 })] }));
  expect(state().selected).toEqual(['c']);
});
