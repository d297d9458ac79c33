import { beforeEach, expect, test } from 'vitest';
import type { PlanStory } from '../../../../shared/cad/plan';
import { NO_DETAILS } from '../../../../shared/cad/revit/details';
import type { RevitPatch } from '../../../../shared/cad/revit/link';
import type { RevitElementDetails } from '../../../../shared/cad/revit/operations';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type {
  RevitDocStore,
  RevitEditSpec,
  RevitOpenView,
  RevitPendingOp,
  RevitShownPlan,
} from '../editorTypes';
import { optimisticElements, revitMovePoint } from '../edits/optimisticEdits';
import { createRevitDocStore } from './createRevitDocStore';
import { lacksDetails, revitPlanForView, revitViewIdOf, revitViewInfo } from './readers';

const level = (index: number, more: Partial<PlanStory> = {}): PlanStory => ({
  index,
  name: `Level ${index + 1}`,
  level: 3 * index,
  height: 3,
  revitId: 100 + index,
  ...more,
});
const WALLS = ['1', '2', '3'].map((guid) => planElement('Wall', guid));
const PLAN = planOf(WALLS, {
  app: 'revit',
  stories: [level(0), level(1)],
  activeStory: 1,
  revision: 's.5.a',
});
const CEILING: RevitOpenView = { id: 'planview:7', kind: 'ceiling', story: 0, title: 'Ceiling', viewId: 7 };
const ceilingPlan = (...ids: string[]): RevitShownPlan => ({
  status: 'ready',
  elements: ids.map((id) => planElement('Ceiling', id)),
  viewId: 7,
  viewName: 'Ceiling',
  cutHeight: 2.3,
  scale: 50,
  sheet: null,
  revision: 's.5.a',
});

let store: RevitDocStore;
const state = () => store.getState();
const openIds = () => state().openViews.map(({ id }) => id);
const patch = (changes: Partial<RevitPatch>): RevitPatch => ({
  path: '/house.rvt',
  elements: [],
  removed: [],
  revision: null,
  ...changes,
});
const details = (id: string): RevitElementDetails => ({
  ...NO_DETAILS,
  id: Number(id),
  location: { kind: 'point', point: [1, 2, 0] },
});

beforeEach(() => {
  store = createRevitDocStore('/house.rvt');
  state().setPlan(PLAN, null);
});

test('reading a plan again keeps the open views and the text being typed', () => {
  expect(openIds()).toEqual(['plan:1', '3d']);
  state().openView(CEILING);
  state().pickMany(['1', '2'], false);
  const note = {
    mode: 'new',
    at: { x: 0, y: 0 },
    widthMm: null,
    value: 'By others',
    viewId: 7,
    story: 0,
    view: CEILING,
  } as const;
  state().setTextEdit(note);

  state().setPlan({ ...PLAN, elements: WALLS.slice(1), stories: [level(0, { name: 'Hall' })] }, null);
  expect(openIds()).toEqual(['3d', 'planview:7']);
  expect(state()).toMatchObject({ activeViewId: 'planview:7', selected: ['2'], textEdit: note });
  state().closeView('3d');
  state().setPlan({ ...PLAN, stories: [level(1)] }, null);
  expect(openIds()).toEqual(['plan:1', '3d']);
});

test('a deleted level closes its views and ends the tool running there', () => {
  state().openView(CEILING);
  state().activateView('plan:1');
  state().setTool('wall');
  state().applyPatch(patch({ stories: [level(0)] }));
  expect(openIds()).toEqual(['3d', 'planview:7']);
  expect(state()).toMatchObject({ activeViewId: '3d', tool: null });
});

test('a view stays on its level if the levels have other numbers when the model is read again', () => {
  state().setTool('wall');
  state().setPlan(
    {
      ...PLAN,
      stories: [level(0, { revitId: 200 }), level(1, { revitId: 100 }), level(2, { revitId: 101 })],
    },
    null,
  );
  expect(openIds()).toEqual(['plan:2', '3d']);
  expect(state()).toMatchObject({ activeViewId: 'plan:2', tool: 'wall' });
});

test('a patch replaces ghosts and outdated details of its elements', () => {
  const ghost = { story: 0, shapes: [], queued: false, at: 0 };
  state().addGhost({ ...ghost, key: 'shown', created: ['4'], until: 's.9.x' });
  state().addGhost({ ...ghost, key: 'reached', created: ['5'], until: 's.6.b' });
  state().addGhost({ ...ghost, key: 'later', created: ['6'], until: 's.7.b' });
  state().addGhost({ ...ghost, key: 'asked', created: null, until: null });
  state().setDetails(new Map([['1', details('1')]]), 's.5.a');
  state().setDetails(new Map([['2', details('2')]]), 's.6.b');

  const changed = ['1', '2', '4'].map((guid) => planElement('Wall', guid));
  state().applyPatch(patch({ elements: changed, revision: 's.6.b', pending3d: true }));
  expect([...state().optimistic.added.keys()]).toEqual(['later', 'asked']);
  // The plan shows where the element is now, so an edit must not start from its old position.
  expect(state().details.get('1')?.record?.location).toBeNull();
  // The details stay visible, and a response from before the change doesn't make them current.
  state().setDetails(new Map([['1', details('1')]]), 's.5.a');
  expect(['1', '2'].filter((id) => lacksDetails(state(), id))).toEqual(['1']);
  expect([...state().details.keys()]).toEqual(['1', '2']);
  expect(state()).toMatchObject({ revision: 's.6.b', pending3d: true, stale3d: false });
  state().applyPatch(patch({ removed: ['2'], revision: 's.7.b' }));
  expect(state().stale3d).toBe(true);
});

test('each edit is drawn until the plan of the active view contains it', () => {
  const draw = (key: string, spec: RevitEditSpec, until?: string) =>
    state().drawSentEdit(key, { spec, ids: ['1'], viewIds: ['1'], ...(until && { until }) });
  const move: RevitEditSpec = { type: 'move', by: [1, 0, 0] };
  const distance = () => optimisticElements(state()).moved.get('1')?.dx ?? 0;
  const elements = [planElement('Wall', '1')];
  const readAt = (revision: string) => state().applyPatch(patch({ elements, revision }));
  draw('first', move, 's.6.b');
  draw('second', move);
  // Revit was read before the first move, so the plan lacks both moves.
  readAt('s.5.a');
  expect(distance()).toBe(2);
  readAt('s.6.b');
  expect(distance()).toBe(1);
  state().setPlan(PLAN, null);
  expect(distance()).toBe(1);

  draw('second', move, 's.7.b');
  state().openView(CEILING);
  readAt('s.7.b');
  expect(distance()).toBe(1);
  state().applyPatch(patch({ views: [{ viewId: 7, story: 0, elements, removed: [], revision: 's.7.b' }] }));
  expect(distance()).toBe(0);

  // The 3D model still shows a deleted element when the plan no longer does.
  state().activateView('3d');
  draw('third', { type: 'delete', cascade: 'refuse' }, 's.8.b');
  state().applyPatch(patch({ removed: ['1'], revision: 's.8.b' }));
  const hidden = () => [...optimisticElements(state()).hidden];
  expect(hidden()).toEqual(['1']);
  // After an undo, the element exists again, although no plan shows it.
  state().applyPatch(patch({ removed: ['1'], deleted: [], revision: 's.9.b' }));
  expect(hidden()).toEqual([]);
});

test('an element that moves to another level is removed from the old one, but not while levels are being read', () => {
  const above = planElement('Wall', '1', { story: 1 });
  const homes = () =>
    state()
      .plan?.elements.filter(({ guid }) => guid === '1')
      .map(({ story }) => story);
  state().applyPatch(patch({ elements: [above], progress: { level: 'Level 2', done: 1, total: 3 } }));
  expect(homes()).toEqual([0, 1]);
  state().applyPatch(patch({ elements: [above] }));
  expect(homes()).toEqual([1]);
});

test('the plan of a single view is shown once it has been read, and is patched with the model', () => {
  state().openView(CEILING);
  const shown = () => revitPlanForView(state());
  expect(shown()?.elements).toEqual([]);
  expect(shown()).toBe(shown());
  state().setViewPlan(CEILING.id, ceilingPlan('8', '9'));
  expect(shown()).toMatchObject({ stories: [{ cutHeight: 2.3, viewScale: 50, revitViewId: 7 }, {}] });
  expect(shown()).toBe(shown());

  const views = [
    { viewId: 7, story: 0, elements: [planElement('Ceiling', '10')], removed: ['8'], revision: 's.6.b' },
  ];
  state().applyPatch(patch({ views }));
  expect(state().editCount).toBe(0);
  expect(shown()?.elements.map(({ guid }) => guid)).toEqual(['9', '10']);
  state().setSelected(['9', '10']);
  state().applyPatch(patch({ removed: ['9', '10'], deleted: ['9'] }));
  expect(shown()?.elements.map(({ guid }) => guid)).toEqual(['10']);
  expect(state().selected).toEqual(['10']);
});

test('the plan of a level is the view named by Revit, or else the first of its floor plans', () => {
  const view = { type: 'FloorPlan', level_id: 100, is_template: false, scale: 0 };
  const placed_on = { sheet_number: 'A1', sheet_name: null };
  state().setCatalog({
    views: [
      { ...view, id: 1, name: 'Template', is_template: true },
      { ...view, id: 2, name: 'Working', placed_on },
    ],
  });
  const plan = { id: 'plan:0', kind: 'plan', story: 0, title: '' } as const;
  expect(revitViewIdOf(state(), plan)).toBe(2);
  expect(revitViewInfo(state(), plan)).toEqual({
    scale: 100,
    name: 'Working',
    sheet: { number: 'A1', name: null },
  });
  state().setPlan({ ...PLAN, stories: [level(0, { revitViewId: null })] }, null);
  expect(revitViewIdOf(state(), plan)).toBeNull();
});

test('isolating again narrows the shown elements, and hidden elements are deselected', () => {
  state().setSelected(['1', '2']);
  state().isolateInView('plan:1', ['1', '2']);
  state().isolateInView('plan:1', ['2', '3']);
  state().hideInView('plan:1', ['2']);
  expect(state().viewOverrides.get('plan:1')).toEqual({ hidden: ['2'], isolated: ['2'], reveal: false });
  expect(state().selected).toEqual(['1']);
  state().unhideInView('plan:1', ['2', '3']);
  expect(state().viewOverrides.get('plan:1')).toMatchObject({ hidden: [], isolated: ['2', '3'] });
});

test('a tool starts with its last settings', () => {
  const placement = { tool: 'wall', categories: [], type: null, values: { chain: true } };
  state().setTool('wall');
  state().setPlacement(placement);
  state().updatePlacement(({ values }) => ({ values: { ...values, chain: false } }));
  state().openView({ id: 'plan:0', kind: 'plan', story: 0, title: '' });
  expect(state()).toMatchObject({ tool: null, placement: null });
  expect(state().placementByTool.get('wall')?.values).toEqual({ chain: false });
});

test('a Revit view is open only once, as a plan or as an image', () => {
  const picture: RevitOpenView = { ...CEILING, id: 'view:7', kind: 'image', story: null };
  const opened = [picture, CEILING, picture].map((view) => {
    state().openView(view);
    return [...openIds(), state().activeViewId];
  });
  const asPlan = ['plan:1', '3d', 'planview:7', 'planview:7'];
  expect(opened).toEqual([['plan:1', '3d', 'view:7', 'view:7'], asPlan, asPlan]);
});

test('waiting moves and rotations of an element are combined in the preview, and a deletion ends them', () => {
  const waiting = (spec: RevitEditSpec): RevitPendingOp => ({
    id: spec.type,
    label: spec.type,
    spec,
    ids: ['1'],
    createdAt: 0,
  });
  const pendingOps = [
    waiting({ type: 'move', by: [2, 0, 0] }),
    waiting({ type: 'rotate', angleDeg: 90, origin: [3, 0, 0] }),
    waiting({ type: 'move', by: [0, 5, 0] }),
  ];
  const move = optimisticElements({ ...state(), pendingOps }).moved.get('1') ?? expect.fail('not drawn');
  const { x, y } = revitMovePoint(move, { x: 2, y: 0 });
  expect([x, y]).toEqual([expect.closeTo(3), expect.closeTo(6)]);
  const deletion = waiting({ type: 'delete', cascade: 'refuse' });
  expect(optimisticElements({ ...state(), pendingOps: [...pendingOps, deletion] }).moved.size).toBe(0);
});
