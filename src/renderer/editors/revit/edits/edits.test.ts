import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanElement } from '../../../../shared/cad/plan';
import { NO_DETAILS } from '../../../../shared/cad/revit/details';
import type { RevitEvent, RevitLiveState } from '../../../../shared/cad/revit/link';
import type {
  RevitElementDetails,
  RevitOpsBatch,
  RevitOpsReply,
  RevitOpsResult,
} from '../../../../shared/cad/revit/operations';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import type { HostModelView3DHandle } from '../../../models/live/hostViewTypes';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { RevitCreateSpec, RevitDocStore, RevitEditSpec } from '../editorTypes';
import { createRevitDocStore } from '../store/createRevitDocStore';
import { lacksDetails } from '../store/readers';
import { createRevitEdits } from './createRevitEdits';
import { optimisticElements } from './optimisticEdits';
import { revitCreatedRef, revitCreateOp } from './placementOps';

const PATH = 'C:\\Projects\\House.rvt';
const MOVE: RevitEditSpec = { type: 'move', by: [1, 0, 0] };
const OFFLINE: RevitOpsResult = { status: 'offline', message: 'Not open in Revit' };
const BUSY: RevitOpsResult = { status: 'busy', message: 'Dolva is working in this model' };
const STALE: RevitOpsResult = { status: 'stale', message: '', expected: 's.1.a', current: 's.4.a' };

let store: RevitDocStore;
let edits: ReturnType<typeof createRevitEdits>;
let page: FakeDolva;
let toasts: ShownToasts;
let sent: RevitOpsBatch[];
let answer: (batch: RevitOpsBatch) => RevitOpsResult | Promise<RevitOpsResult>;
/** Element details that Revit returns. All other elements are unknown to it. */
let known: Record<number, Partial<RevitElementDetails>>;
const model: Pick<HostModelView3DHandle, 'categories'> = {
  categories: () => ['70', '71'].map((id) => ({ id, category: 'Ceilings' })),
};

const state = () => store.getState();
const moved = (id: string) => optimisticElements(state()).moved.get(id);
const done = (reply: RevitOpsReply = {}): RevitOpsResult => ({
  status: 'ok',
  port: 1,
  result: { revision_after: 's.9.x', ...reply },
});
const made = (...created: number[]) => done({ results: [{ created }] });
const setBusy = (agentBusy: boolean) =>
  state().setLive({ state: 'offline', agentBusy, savedAt: null } as RevitLiveState);

function wall(changes: Partial<RevitCreateSpec> = {}): RevitCreateSpec {
  const op = revitCreateOp('Wall', { level: { id: 1 } }, {}, 1);
  return {
    type: 'create',
    key: crypto.randomUUID(),
    label: 'Create Wall',
    tool: 'wall',
    story: 0,
    ops: [op],
    primary: [op.key],
    ghost: [],
    dependsOn: [],
    ...changes,
  };
}

beforeEach(() => {
  [sent, known, answer] = [[], {}, () => done()];
  toasts = spyOnToasts();
  page = fakeDolva({
    revit: {
      ops: async (_path, batch) => {
        sent.push(batch);
        return answer(batch);
      },
      call: async ({ body }) => {
        const ids = body?.ids as readonly number[];
        const elements = ids.flatMap((id) => (known[id] ? { id, parameters: {}, ...known[id] } : []));
        return { ok: true, port: 1, data: { elements, revision: 's.4.a' } };
      },
      undo: async () => done({ posted: true }),
      save: async () => done({ saved: true }),
    },
  });
  globalThis.dolva = page.api;
  store = createRevitDocStore(PATH);
  const tag = planElement('Tag', '8', { annotation: { kind: 'tag', tagged: ['1'] } as never });
  state().setPlan(
    planOf([...['1', '2', '3'].map((id) => planElement('Door', id)), tag], { app: 'revit' }),
    null,
  );
  edits = createRevitEdits(store, () => model as HostModelView3DHandle);
});

afterEach(() => {
  edits.end();
  vi.useRealTimers();
});

test('a move is drawn at once, sends the previous positions, and is reverted if Revit refuses it', async () => {
  const location = { kind: 'point', point: [2, 3, 0] } as const;
  const record = { unique_id: 'u1', location, parameters: {} } as unknown as RevitElementDetails;
  state().setDetails(new Map([['1', record]]));
  answer = () => {
    expect(moved('1')).toEqual({ dx: 1, dy: 0 });
    return done();
  };
  await edits.runEdit(MOVE, ['1', '2']);
  expect(sent[0]?.operations[0]).toMatchObject({
    element_ids: [1, 2],
    before_expected: [{ unique_id: 'u1', location }, {}],
    expected: [{ location: { point: [3, 3, 0] } }, null],
  });
  // The plan shows the move only after its patch has arrived.
  await edits.runEdit(MOVE, ['2']);
  expect(['1', '2'].map(moved)).toEqual([
    { dx: 1, dy: 0 },
    { dx: 2, dy: 0 },
  ]);

  answer = () => ({ status: 'rejected', message: 'It is pinned', result: { warnings: ['It is pinned'] } });
  await edits.runEdit(MOVE, ['3']);
  expect(moved('3')).toBeUndefined();
  expect(toasts.texts).toEqual(['Move 1 element: It is pinned']);
  expect(state().history.map(({ result }) => result)).toEqual(['applied', 'applied', 'failed']);
  expect(state().inflight).toBe(0);
});

test('a window may be moved at an angle to its wall, along which Revit keeps it', async () => {
  const opening = { owner: '2' } as PlanElement['opening'];
  state().setPlan(planOf([planElement('Window', '1', { opening })], { app: 'revit' }), null);
  const location = { kind: 'point', point: [2, 3, 0] } as const;
  state().setDetails(new Map([['1', { ...NO_DETAILS, location }]]));
  await edits.runEdit(MOVE, ['1']);
  expect(sent[0]?.operations[0]).not.toHaveProperty('expected');
});

test('a second move is not expected to start where the first one did, if Revit returns no new position', async () => {
  const location = { kind: 'point', point: [2, 3, 0] } as const;
  state().setDetails(new Map([['1', { ...NO_DETAILS, location }]]));
  answer = () => done({ results: [{ readback: [{ id: 1, pinned: false }] }] });
  await edits.runEdit(MOVE, ['1']);
  await edits.runEdit(MOVE, ['1']);
  const before = sent.flatMap(({ operations }) =>
    operations.map((op) => 'before_expected' in op && op.before_expected),
  );
  expect(before).toEqual([[{ location }], [{}]]);
});

test('an edit waits for the one before, and is not sent if Revit refuses that one, except for a deletion', async () => {
  const pin: RevitEditSpec = { type: 'pin', pinned: true };
  const respond = new Map<string, (result: RevitOpsResult) => void>();
  answer = ({ label = '' }) => new Promise((resolve) => respond.set(label, resolve));
  const labels = () => sent.map(({ label }) => label);
  void edits.runEdit(MOVE, ['1']);
  const pinned = edits.runEdit(pin, ['1']);
  await vi.waitFor(() => expect(labels()).toEqual(['Move 1 element']));
  respond.get('Move 1 element')?.(done());
  await vi.waitFor(() => expect(labels()).toEqual(['Move 1 element', 'Pin 1 element']));
  const unpinned = edits.runEdit({ type: 'pin', pinned: false }, ['1']);
  await new Promise((resolve) => setTimeout(resolve));
  expect(sent).toHaveLength(2);
  respond.get('Pin 1 element')?.(done());
  expect(await pinned).toMatchObject({ status: 'done' });
  await vi.waitFor(() => expect(sent).toHaveLength(3));
  respond.get('Unpin 1 element')?.(done());
  await unpinned;

  sent = [];
  void edits.runEdit(MOVE, ['2']);
  const refused = edits.runEdit(pin, ['2']);
  void edits.runEdit({ type: 'delete', cascade: 'refuse' }, ['2']);
  respond.get('Move 1 element')?.({ status: 'rejected', message: 'It is in a group', result: {} });
  expect(await refused).toMatchObject({ status: 'refused' });
  expect(toasts.texts.at(-1)).toBe('Pin 1 element: not done, because Revit did not confirm the edit before');
  await vi.waitFor(() => expect(labels()).toEqual(['Move 1 element', 'Delete 1 element']));
});

test('an element is only moved from where it is now, once the plan shows that others have changed it', async () => {
  const plan = (revision: string) => ({ ...planOf([planElement('Door', '1')], { app: 'revit' }), revision });
  const changeBy = (source: RevitEvent['source']) => {
    state().setPlan(plan('s.4.a'), null);
    const change = { path: PATH, t: '', kind: 'change', transactions: [], operation: null } as const;
    page.push('models.onRevitEvent', { ...change, source, ids: [1], revision: 's.5.a' });
  };
  changeBy('editor');
  await edits.runEdit(MOVE, ['1']);
  expect(sent).toHaveLength(1);
  changeBy('revit');
  await edits.runEdit(MOVE, ['1']);
  expect(sent).toHaveLength(1);
  state().setPlan(plan('s.5.a'), null);
  toasts.press('Retry');
  await vi.waitFor(() => expect(sent).toHaveLength(2));

  // The active view may have a plan of its own, which is read later.
  const view = { id: 'planview:7', kind: 'plan', story: 0, title: 'Furniture', viewId: 7 } as const;
  state().openView(view);
  const shown = {
    status: 'ready',
    elements: [],
    viewName: '',
    cutHeight: null,
    scale: null,
    sheet: null,
  } as const;
  state().setViewPlan(view.id, { ...shown, viewId: 7, revision: 's.4.a' });
  await edits.runEdit(MOVE, ['1']);
  expect(sent).toHaveLength(2);
  state().closeView(view.id);

  // An edit that has waited for the agent goes on waiting.
  setBusy(true);
  await edits.runEdit(MOVE, ['1']);
  changeBy('revit');
  setBusy(false);
  await edits.applyPending();
  expect(state().pendingOps).toHaveLength(1);
  state().setPlan(plan('s.5.a'), null);
  await edits.applyPending();
  expect([state().pendingOps, sent.length]).toEqual([[], 3]);
});

test('elements that have changed in Revit are read again before an edit is retried', async () => {
  answer = () => STALE;
  await edits.runEdit(MOVE, ['1']);
  answer = () => done();
  known = { 1: { unique_id: 'u1' } };
  toasts.press('Retry');
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(sent[1]).toMatchObject({
    expected: { revision: 's.4.a' },
    operations: [{ before_expected: [{ unique_id: 'u1' }] }],
  });
});

test('a typed value is sent again if others changed something else, but does not replace a value that they set', async () => {
  const comments = (value: string) => ({ ALL_MODEL_INSTANCE_COMMENTS: { name: 'Comments', value } });
  const typed = { type: 'set', key: 'ALL_MODEL_INSTANCE_COMMENTS', name: 'Comments', value: 'mine' } as const;
  answer = () => (sent.length === 1 ? STALE : done());
  known = { 1: { parameters: comments('old') } };
  await edits.runEdit({ ...typed, seen: 'old' }, ['1']);
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(toasts.texts).toEqual([]);

  sent = [];
  known = { 1: { parameters: comments('theirs') } };
  await edits.runEdit({ ...typed, seen: 'old' }, ['1']);
  await vi.waitFor(() =>
    expect(toasts.texts).toEqual([
      'Set Comments: this was changed to “theirs” in Revit while you were typing, and was not overwritten',
    ]),
  );
  toasts.press('Overwrite');
  const seen = (value: string) => ({ parameters: { ALL_MODEL_INSTANCE_COMMENTS: { value } } });
  expect(sent).toMatchObject([
    { operations: [{ before_expected: [seen('old')] }] },
    { operations: [{ before_expected: [seen('theirs')] }] },
  ]);
});

test('deleting doors also deletes their tags, but other dependent elements only after a question', async () => {
  const refusal = (...cascade: number[]): RevitOpsResult => ({
    status: 'rejected',
    message: '',
    result: { results: [{ error: { code: 'cascade_refused', detail: { cascade } } }] },
  });
  const cascades = () =>
    sent.flatMap(({ operations }) => operations.map((op) => 'cascade' in op && op.cascade));
  answer = () => (cascades().at(-1) === 'allow' ? done() : refusal(8));
  state().setSelected(['1']);
  edits.deleteSelection();
  await vi.waitFor(() => expect(cascades()).toEqual(['refuse', 'allow']));
  await vi.waitFor(() => expect(state().plan?.elements.map(({ guid }) => guid)).toEqual(['2', '3', '8']));
  expect(toasts.texts).toEqual([]);

  answer = () => refusal(3, 8);
  await edits.runEdit({ type: 'delete', cascade: 'refuse' }, ['2']);
  expect(toasts.texts).toEqual(['Deleting 1 element also deletes 2 hosted elements']);
  expect(state()).toMatchObject({ selected: ['2'] });
  expect(optimisticElements(state()).hidden).not.toContain('2');
});

test('pinned elements are kept while the others are deleted, also if Revit has not yet returned their details', async () => {
  known = { 1: { pinned: true }, 2: {} };
  await edits.runEdit({ type: 'delete', cascade: 'refuse' }, ['1', '2']);
  expect(sent).toMatchObject([{ operations: [{ element_ids: [2], before_expected: [{ pinned: false }] }] }]);
  await edits.runEdit({ type: 'delete', cascade: 'refuse' }, ['1']);
  expect(sent).toHaveLength(1);
  const kept = '1 element is pinned and was not deleted. Unpin first (UP).';
  expect(toasts.texts).toEqual([kept, kept]);
  expect(state().plan?.elements.map(({ guid }) => guid)).toEqual(['1', '3', '8']);
});

test('"Hide Category" and "Isolate Category" also find elements that no floor plan shows', () => {
  state().activateView('3d');
  const overrides = () => state().viewOverrides.get('3d');
  edits.hideCategory(['70']);
  expect(overrides()?.hidden).toEqual(['70', '71']);
  edits.isolateCategory(['71']);
  expect(overrides()?.isolated).toEqual(['71', '70']);
  // An element whose category is unknown is isolated alone.
  edits.resetOverrides();
  edits.isolateCategory(['99']);
  expect(overrides()?.isolated).toEqual(['99']);
});

test('the question whether to delete many elements ends when they are deselected', () => {
  const many = Array.from({ length: 21 }, (_, at) => `${at}`);
  state().setSelected(many);
  edits.deleteSelection();
  expect(toasts.texts).toEqual(['Delete 21 elements?']);
  state().setSelected([...many]);
  expect(toast.dismiss).not.toHaveBeenCalled();
  state().setSelected(['1']);
  expect(toast.dismiss).toHaveBeenCalledOnce();
  expect(sent).toEqual([]);
});

test('edits wait while the agent works, and stay in the queue if Revit has not processed them', async () => {
  answer = () => BUSY;
  await edits.runEdit(MOVE, ['1']);
  setBusy(true);
  await edits.runEdit({ type: 'pin', pinned: true }, ['2', 'gone']);
  await edits.runCreate(wall({ dependsOn: ['gone'], label: 'Create Door' }));
  expect(sent).toHaveLength(1);
  const { added } = optimisticElements(state());
  expect([moved('1'), [...added.values()]]).toMatchObject([{ dx: 1, dy: 0 }, [{ queued: true }]]);
  expect(toasts.texts.at(-1)).toBe('Create Door: held until Dolva finishes');
  setBusy(false);

  answer = () => OFFLINE;
  await edits.applyPending();
  expect(toasts.texts.slice(-2)).toEqual([
    'Move 1 element: Not open in Revit',
    '3 queued edits are still held.',
  ]);
  answer = () => done();
  toasts.press('Retry');
  await vi.waitFor(() => expect(state().pendingOps).toEqual([]));
  expect(sent.at(-1)?.operations[0]).toMatchObject({ element_ids: [2], changes: { pin: true } });
  expect(toasts.texts.at(-1)).toMatch(/^Create Door dropped: element gone /);
  expect(optimisticElements(state()).added.size).toBe(0);
});

test('a newer edit waits behind one of the same elements that waited for the agent', async () => {
  const mark = (value: string): RevitEditSpec => ({ type: 'set', key: 'ALL_MODEL_MARK', value });
  setBusy(true);
  await edits.runEdit(mark('old'), ['1', '2']);
  setBusy(false);
  await edits.runEdit(mark('other'), ['3']);
  await edits.runEdit(mark('new'), ['1']);
  expect(sent).toHaveLength(1);
  expect(state().pendingOps).toMatchObject([{ ids: ['1', '2'] }, { ids: ['1'] }]);
});

test('a waiting edit is sent for an element missing from the plans, and dropped for a deleted one', async () => {
  setBusy(true);
  await edits.runEdit(MOVE, ['70']);
  await edits.runEdit(MOVE, ['71']);
  setBusy(false);
  known = { 70: { unique_id: 'u70' } };
  await edits.applyPending();
  expect(sent).toMatchObject([{ operations: [{ element_ids: [70] }] }]);
  expect(toasts.texts.at(-1)).toBe('Move 1 element dropped: its target is no longer in the model');
  expect(state().pendingOps).toEqual([]);
});

test('placements are sent one after the other and can refer to the elements of earlier ones', async () => {
  const first = wall();
  const key = first.ops[0]?.key ?? '';
  const join = revitCreateOp('Duct', { connectors: [{ element_id: revitCreatedRef(key) }] }, {});
  known = { 5: { parameters: { VIEW_PHASE: { name: 'Phase', value: 3 } } } };
  answer = () => made(11);
  const results = await Promise.all([
    edits.runCreate({ ...first, viewId: 5 }),
    edits.runCreate(wall({ ops: [join], viewId: 5 })),
  ]);
  expect(results.map(({ status }) => status)).toEqual(['applied', 'applied']);
  expect(sent.map(({ operations: [op] }) => op && 'data' in op && op.data)).toEqual([
    { level: { id: 1 }, parameters: { PHASE_CREATED: { id: 3 } } },
    { connectors: [{ element_id: 11 }], parameters: { PHASE_CREATED: { id: 3 } } },
  ]);
  expect(page.calls.filter(({ method }) => method === 'revit.call')).toHaveLength(1);

  const lost = revitCreateOp('Duct', { from: revitCreatedRef('never') }, {});
  expect(await edits.runCreate(wall({ ops: [lost] }))).toMatchObject({ status: 'failed' });
  expect(sent).toHaveLength(2);
});

test('a placement is retried automatically unless its host was deleted', async () => {
  answer = () => (sent.length === 1 ? STALE : made(12));
  known = { 1: {} };
  expect(await edits.runCreate(wall({ dependsOn: ['1'] }))).toMatchObject({ status: 'applied' });
  expect(sent[0]?.key).not.toBe(sent[1]?.key);

  answer = () => STALE;
  known = {};
  await edits.runCreate(wall({ dependsOn: ['1'], tool: 'door' }));
  expect(sent).toHaveLength(3);
  expect(toasts.texts).toEqual(['Create Wall: The wall changed in Revit; place the door again']);
  expect(state().optimistic.added.size).toBe(1);
});

test('a note that Revit could not process can be retried until the user responds', async () => {
  answer = () => ({ status: 'dialog', message: 'Revit waits in "Save Project"', title: 'Save Project' });
  await edits.runCreate(wall({ label: 'Create Text' }));
  expect(state().hostDialog).toBe('Revit waits in "Save Project"');
  answer = () => made(13);
  toasts.press('Retry');
  await vi.waitFor(() =>
    expect(state().history.at(-1)).toMatchObject({ created: [13], label: 'Create Text' }),
  );
  expect(state().hostDialog).toBeNull();
  // Revit remembers the keys that it has refused.
  expect(sent[1]?.key).not.toBe(sent[0]?.key);
});

test('a typed value that Revit could not process can be retried until the user responds', async () => {
  answer = () => ({ status: 'dialog', message: 'Revit waits in "Save Project"', title: 'Save Project' });
  await edits.runEdit({ type: 'set', key: 'MARK', value: 'W-07' }, ['1']);
  const untilAnswered = expect.objectContaining({ duration: Number.POSITIVE_INFINITY });
  expect(toast.error).toHaveBeenCalledExactlyOnceWith(expect.any(String), untilAnswered);
  answer = () => done();
  toasts.press('Retry');
  await vi.waitFor(() => expect(state().history.at(-1)).toMatchObject({ result: 'applied' }));
});

test('a placement whose response is lost keeps its key, so that nothing is created twice', async () => {
  answer = () => ({ status: 'failed', code: 'unreachable', httpStatus: 0, message: 'Cut' });
  await edits.runCreate(wall());
  toasts.press('Retry');
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(new Set(sent.map(({ key }) => key)).size).toBe(1);
});

test('an offer to retry a drawing closes when the user finishes the same drawing again', async () => {
  const floor = wall({ label: 'Create Floor' });
  answer = () => ({ status: 'dialog', message: 'Revit waits in "Save Project"', title: 'Save Project' });
  await edits.runCreate(floor);
  const [, offer] = vi.mocked(toast.error).mock.lastCall ?? [];
  answer = () => made(13);
  await edits.runCreate(floor);
  expect(toast.dismiss).toHaveBeenLastCalledWith(offer?.id);
});

test('one question about a sheet covers two annotations, and another sheet is asked about afterwards', async () => {
  const sheet = { number: 'A1', name: null };
  const stories = [70, 71].map((revitViewId, index) => {
    return { index, name: `Level ${index}`, level: 0, height: 3, revitViewId, viewSheet: sheet };
  });
  state().setPlan(planOf([], { app: 'revit', stories }), null);
  answer = () => made(14);
  const note = (viewId: number) => edits.runCreate(wall({ annotation: true, viewId }));
  const question = () => state().dialogs.find((dialog) => dialog.kind === 'sheetQuestion');
  const both = Promise.all([note(70), note(70)]);
  const other = note(71);
  await vi.waitFor(() =>
    expect(question()).toMatchObject({ kind: 'sheetQuestion', sheet, viewName: 'Level 0' }),
  );
  expect(sent).toEqual([]);
  question()?.resolve(true);
  await both;
  await note(70);
  expect(sent).toHaveLength(3);
  await vi.waitFor(() => expect(question()).toMatchObject({ viewName: 'Level 1' }));
  const last = note(71);
  edits.end();
  expect(await Promise.all([other, last])).toMatchObject([{ status: 'failed' }, { status: 'failed' }]);
  expect([sent.length, question()]).toEqual([3, undefined]);
});

const tellOf = (kind: RevitEvent['kind'], transactions: string[]) =>
  page.push('models.onRevitEvent', { path: PATH, t: '', kind, transactions, ids: [1], revision: 's.5.a' });
const undoRequests = () => page.calls.filter(({ method }) => method === 'revit.undo').length;

test('undo steps run one after the other, each once Revit has reported the one before', async () => {
  const steps = [edits.undo(), edits.undo(), edits.undo()];
  expect(undoRequests()).toBe(1);
  tellOf('change', ['Move']);
  // Revit can report the step before it responds to the request.
  tellOf('undo', ['Move', 'Pin']);
  expect(toasts.texts).toEqual(['Undoing in Revit…', 'Undid: Move, Pin']);
  await vi.waitFor(() => expect(undoRequests()).toBe(2));
  tellOf('undo', ['Rotate']);
  await vi.waitFor(() => expect(undoRequests()).toBe(3));
  tellOf('undo', ['Rename']);
  expect(await Promise.all(steps)).toMatchObject([
    { status: 'done' },
    { status: 'done' },
    { status: 'done' },
  ]);
});

test('a step that Revit does not report ends the steps after it, and no other is requested meanwhile', async () => {
  vi.useFakeTimers();
  const [late, next] = [edits.undo(), edits.undo()];
  await vi.advanceTimersByTimeAsync(8000);
  expect(toasts.texts.at(-1)).toBe('Revit has not undone anything yet. 1 more step cancelled');
  expect(await next).toMatchObject({ status: 'refused', isUnseen: true });
  // A second request could undo two steps as soon as Revit can undo again.
  expect(await edits.undo()).toMatchObject({ status: 'refused', isUnseen: true });
  tellOf('undo', ['Rotate']);
  expect(await late).toMatchObject({ status: 'done' });

  const lost = edits.undo();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await lost).toMatchObject({ status: 'unknown' });
  expect(undoRequests()).toBe(2);
});

test.each<[what: string, result: () => RevitOpsResult, goesOn: boolean, requests: number]>([
  ['waits for an edit that is on its way, and undoes it', () => done(), false, 1],
  ['is cancelled if Revit refuses that edit', () => STALE, false, 0],
  ['is cancelled if the user goes on editing', () => done(), true, 0],
])('undo %s', async (_what, result, goesOn, requests) => {
  let respond = () => {};
  const response = new Promise<void>((resolve) => {
    respond = resolve;
  });
  answer = () => response.then(result);
  const edited = [edits.runEdit(MOVE, ['1'])];
  void edits.undo();
  expect(undoRequests()).toBe(0);
  if (goesOn) edited.push(edits.runEdit(MOVE, ['2']));
  respond();
  await Promise.all(edited);
  expect(undoRequests()).toBe(requests);
});

test('undo does not take back an earlier edit in place of one that was not sent', async () => {
  const pin: RevitEditSpec = { type: 'pin', pinned: true };
  answer = ({ label = '' }) => (label.startsWith('Move') ? STALE : done());
  void edits.runEdit(MOVE, ['1']);
  void edits.runEdit(pin, ['2']);
  const unsent = edits.runEdit(pin, ['1']);
  expect(await edits.undo()).toMatchObject({ status: 'refused' });
  expect(await unsent).toMatchObject({ status: 'refused' });
  expect([sent.length, undoRequests()]).toEqual([2, 0]);
});

test.each<[string, Partial<RevitEvent>, boolean]>([
  ['a wall was moved in Revit', { ids: [1] }, false],
  ['a type, a level or a phase was changed in Revit', { ids: [1, 77] }, true],
  ['a door was placed here', { ids: [1, 77], added: [77], source: 'editor' }, false],
  ['a step was undone here', { ids: [77], added: [77], source: 'editor', kind: 'undo' }, true],
  ['Revit has named only some elements', { ids: [1], truncated: true }, true],
])('details and lists are read again if needed after %s', async (_what, event, isAll) => {
  const list = () => edits.lookup('phases').catch(() => []);
  await list();
  state().setDetails(
    new Map(['1', '2'].map((id) => [id, { parameters: {} } as RevitElementDetails])),
    's.1.a',
  );
  const base = {
    path: PATH,
    t: '',
    kind: 'change',
    source: 'revit',
    transactions: [],
    operation: null,
  } as const;
  page.push('models.onRevitEvent', { ...base, revision: 's.2.a', ids: [], ...event });
  await list();
  expect(['1', '2'].filter((id) => lacksDetails(state(), id))).toEqual(isAll ? ['1', '2'] : ['1']);
  expect(sent).toHaveLength(isAll ? 2 : 1);
});

test('an edit that Revit did not apply is not reported as done', async () => {
  answer = () => done({ applied: false });
  expect(await edits.runEdit({ type: 'delete', cascade: 'refuse' }, ['1'])).toMatchObject({
    status: 'refused',
  });
  expect(state().plan?.elements.map(({ guid }) => guid)).toContain('1');
  expect(optimisticElements(state()).hidden.size).toBe(0);

  vi.spyOn(dolva.revit, 'save').mockResolvedValue(done({ saved: true, synced: false }));
  expect(await edits.save(true)).toMatchObject({ status: 'refused' });
  expect(state().lastSaved).toMatchObject({ kind: 'saved' });
  expect(toasts.texts).toEqual([
    'Delete 1 element was rolled back',
    'Synchronizing with central…',
    'Revit saved the model, but did not synchronize it with central',
  ]);
});

test('saving waits until Revit has applied the edits before it', async () => {
  let respond = () => {};
  const ops = vi.spyOn(dolva.revit, 'ops');
  ops.mockReturnValue(new Promise((resolve) => (respond = () => resolve(done()))));
  const save = vi.spyOn(dolva.revit, 'save');
  void edits.runEdit(MOVE, ['1']);
  const saved = edits.save();
  await vi.waitFor(() => expect(ops).toHaveBeenCalled());
  expect(save).not.toHaveBeenCalled();
  respond();
  expect(await saved).toMatchObject({ status: 'done' });
});

test("an edit whose response is lost has an unknown result, and a retry doesn't apply it twice", async () => {
  answer = () => ({ status: 'unknown', message: 'socket hang up' });
  expect(await edits.runEdit(MOVE, ['1'])).toMatchObject({ status: 'unknown' });
  expect(toasts.texts).toEqual([
    'Move 1 element: the response from Revit got lost. Check there whether it was done.',
  ]);
  answer = () => done({ replayed: true });
  toasts.press('Retry');
  await vi.waitFor(() => expect(state().history.at(-1)).toMatchObject({ result: 'replayed' }));
  expect(new Set(sent.map(({ key }) => key)).size).toBe(1);
});

test('a workshared model is synchronized', async () => {
  const path = PATH.replaceAll('\\', '/').toUpperCase();
  state().setCatalog({ status: { documents: [{ path, is_workshared: true }] } });
  await edits.save();
  expect(toasts.texts).toEqual(['Synchronizing with central…', 'Synchronized with central']);
  expect(state().lastSaved).toMatchObject({ kind: 'synced' });
});

test('types of several categories are read together, or a few at a time with an older bridge', async () => {
  const asked: unknown[] = [];
  const types = vi.spyOn(dolva.revit, 'call').mockImplementation(async ({ query }) => {
    asked.push(query);
    if (query?.category === 'OST_3') return { ok: false, code: '', status: 500, message: 'Broken' };
    const category = query?.category;
    return { ok: true, port: 1, data: { types: category ? [{ id: 1, name: String(category) }] : [] } };
  });
  const keys = ['OST_1', 'OST_2', 'OST_3'];
  const [found] = await Promise.all([
    edits.loadPlaceableTypes(keys),
    edits.loadPlaceableTypes([...keys].reverse()),
  ]);
  expect(found.map(({ name }) => name)).toEqual(['OST_1', 'OST_2']);
  expect(asked).toHaveLength(4);
  await expect(edits.loadTypes('OST_3')).rejects.toThrow('Broken');
  expect(types).toHaveBeenCalledTimes(5);
});
