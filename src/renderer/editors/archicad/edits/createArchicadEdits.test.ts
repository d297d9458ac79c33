import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import {
  type ArchicadOpsOutcome,
  type ArchicadOpsRequest,
  type ArchicadOpsResult,
  type ArchicadStepOptions,
  NO_UNDO,
} from '../../../../shared/cad/archicad/operations';
import type { PlanDocument, ViewDrawing } from '../../../../shared/cad/plan';
import { fakeDolva } from '../../../dev/fakeDolva';
import { planDoor, planElement, planOf } from '../../../plans/testing/planOf';
import type { ArchicadEditorStore, CreateSpec, EditSpecOf } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { createArchicadEdits } from './createArchicadEdits';
import { createdGroupsOf, groupCreationLabel, noteGroupStep } from './createdGroups';
import { plannedChanges } from './optimisticEdits';

const PATH = '/house.pln';
const DRAG: EditSpecOf<'ac.move'> = { op: 'ac.move', by: [1, 0, 0] };

let store: ArchicadEditorStore;
let edits: ReturnType<typeof createArchicadEdits>;
let sent: ArchicadOpsRequest[];
let answer: (request: ArchicadOpsRequest) => ArchicadOpsOutcome | Promise<ArchicadOpsOutcome>;
/** Response to an undo, given the key of the step that it refers to. */
let undoAnswer: (key: string | undefined) => ArchicadOpsOutcome | Promise<ArchicadOpsOutcome>;
/** Edits stored on disk, keyed by id. */
let kept: Record<string, unknown>;
let messages: string[];
/** Actions that the last message offers, keyed by label. */
let offers: Record<string, () => void>;

const state = () => store.getState();
const changes = () => plannedChanges(state(), state().plan as PlanDocument, null);
const done = (result: Partial<ArchicadOpsResult> = {}): ArchicadOpsOutcome => ({
  status: 'ok',
  result: {
    created: [],
    ids: [],
    failed: [],
    createdGroups: [],
    createdNavigatorItems: [],
    createdByOp: [],
    revisionAfter: 's.9.x',
    undo: NO_UNDO,
    ...result,
  },
});

function setLive(changes: Partial<ArchicadLiveState> = {}): void {
  const live = {
    path: PATH,
    state: 'live',
    tracking: true,
    agentBusy: false,
    revision: 's.1.a',
    message: '',
  };
  state().setLive({ ...live, ...changes } as ArchicadLiveState);
}

beforeEach(() => {
  [sent, messages, offers, kept] = [[], [], {}, {}];
  answer = () => done();
  const ops = async (_path: string, request: ArchicadOpsRequest) => {
    sent.push(request);
    return answer(request);
  };
  undoAnswer = () => done();
  const undo = async (_path: string, { key }: ArchicadStepOptions = {}) => undoAnswer(key);
  globalThis.dolva = fakeDolva({ archicad: { ops, undo }, unsent: { take: async () => kept } }).api;
  for (const kind of ['message', 'error', 'warning'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text, options) => {
      messages.push(String(text));
      for (const button of [options?.action, options?.cancel]) {
        if (button && typeof button === 'object' && 'onClick' in button) {
          const { label, onClick } = button;
          offers[String(label)] = () => onClick({} as Parameters<typeof onClick>[0]);
        }
      }
      return '';
    });
  }
  vi.spyOn(toast, 'dismiss').mockReturnValue('');
  store = createArchicadEditorStore(PATH);
  state().setPlan(planOf(['a', 'b', 'c'].map((guid) => planElement('Wall', guid))), null);
  setLive();
  edits = createArchicadEdits(store);
});

afterEach(() => edits.end());

test('a drag is shown before Archicad responds, and reverted if Archicad refuses it', async () => {
  let respond = (_outcome: ArchicadOpsOutcome) => {};
  answer = () => new Promise((resolve) => (respond = resolve));
  const running = edits.runEdit(DRAG, ['a']);
  expect(changes().moved).toMatchObject([{ ids: new Set(['a']) }]);
  expect(sent[0]).toMatchObject({
    label: 'Drag element',
    expected: { revision: 's.1.a' },
    operations: [{ op: 'ac.move', ids: ['a'], by: [1, 0, 0] }],
  });
  respond({ status: 'rejected', message: 'locked', failed: [{ id: 'a', message: 'locked' }] });
  await running;
  expect(state().sent).toEqual([]);
  expect(messages.at(-1)).toBe('Drag element: Archicad refused it (locked)');
});

test('each undo refers to an edit that is still running, and none to an older step if that edit fails', async () => {
  const respond: ((outcome: ArchicadOpsOutcome) => void)[] = [];
  answer = () => new Promise((resolve) => respond.push(resolve));
  const undone: unknown[] = [];
  undoAnswer = (key) => {
    undone.push(key);
    const other = { status: 'changed', message: 'The next step to undo is “Older”.', undo: NO_UNDO } as const;
    return key === sent[1]?.key ? other : done();
  };
  const moves = ['a', 'b'].map((id) => edits.runEdit(DRAG, [id]));
  const undos = [edits.undo(), edits.undo()];
  await vi.waitFor(() => expect(undone).toEqual([sent[1]?.key, sent[0]?.key]));
  for (const [index, finish] of respond.entries()) {
    finish(index === 0 ? done() : { status: 'rejected', message: 'locked', failed: [] });
  }
  await Promise.all(moves);
  expect(await undos[0]).toMatchObject({ status: 'refused', message: 'Drag element was not done' });
  expect(await undos[1]).toMatchObject({ status: 'done' });
  expect(state().confirm).toBeNull();
});

test('an undo waits for a creation that is still running, and says so', async () => {
  const respond: ((outcome: ArchicadOpsOutcome) => void)[] = [];
  answer = () => new Promise((resolve) => respond.push(resolve));
  const undo = vi.fn(() => done());
  undoAnswer = undo;
  vi.useFakeTimers();
  for (const key of ['first', 'second']) void edits.runCreate({ ...CREATE, key });
  const undone = edits.undo();
  await vi.advanceTimersByTimeAsync(600);
  vi.useRealTimers();
  expect(messages).toEqual(['Undo waits until Archicad has finished “Draw a wall”.']);
  expect(undo).toHaveBeenCalledWith('second');
  respond[1]?.(done());
  expect(await undone).toMatchObject({ status: 'done' });
});

test('a message says that a slow undo is still running, until the last one has finished', async () => {
  vi.useFakeTimers();
  undoAnswer = () => new Promise((resolve) => setTimeout(() => resolve(done()), 2000));
  void edits.undo();
  await vi.advanceTimersByTimeAsync(600);
  expect(messages).toEqual(['Undo is still running in Archicad.']);
  const undone = edits.undo();
  await vi.advanceTimersByTimeAsync(1500);
  expect(toast.dismiss).not.toHaveBeenCalledWith(messages[0]);
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  expect(await undone).toMatchObject({ status: 'done' });
  expect(toast.dismiss).toHaveBeenCalledWith(messages[0]);
});

test.each<[selected: readonly string[], text: string]>([
  [['a'], '2 doors and windows go with it. Dolva cannot undo'],
  [['b', 'c'], '1 door goes with them. Dolva cannot undo'],
  [['a', 'door', 'window'], 'Dolva cannot undo'],
])('before deleting %j, the user reads: %s', (selected, text) => {
  const walls = ['a', 'b', 'c'].map((guid) => planElement('Wall', guid));
  const window = { ...planDoor('window', 'a', 4), type: 'Window' };
  state().setPlan(planOf([...walls, planDoor('door', 'a', 2), window, planDoor('other', 'b', 2)]), null);
  state().setSelected(selected);
  edits.deleteSelection();
  expect(state().confirm?.description).toMatch(new RegExp(`^${text}`));
});

test('elements that Archicad does not delete are shown and selected again, with each reason', async () => {
  const walls = ['a', 'b', 'c'].map((guid) => planElement('Wall', guid));
  state().setPlan(planOf([...walls, planDoor('door', 'a', 2)]), null);
  state().setSelected(['a', 'b', 'c']);
  edits.deleteSelection();
  expect(state().confirm?.title).toBe('Delete 3 elements?');
  expect(state().confirm?.description).toMatch(/Dolva cannot undo/);
  answer = () => {
    expect(changes().deleted).toEqual(['a', 'b', 'c', 'door']);
    const refusals = [
      ['c', 'locked'],
      ['c', 'locked'],
      ['b', 'in a hotlink'],
    ] as const;
    return done({ ids: ['a'], failed: refusals.map(([id, message]) => ({ id, message })) });
  };
  await state().confirm?.onConfirm();
  await vi.waitFor(() => expect(changes().deleted).toEqual(['a', 'door']));
  expect(messages).toEqual(['Delete 3 elements: Archicad refused 2 elements (1: locked; 1: in a hotlink)']);
  expect(state().selected).toEqual(['b', 'c']);
});

test('a deletion names the stories of elements that the active view does not show', () => {
  state().setSelected(['a', 'b']);
  state().openView({ id: 'plan:1', kind: 'plan', title: 'Upper floor', story: 1 });
  edits.deleteSelection();
  expect(state().confirm?.description).toMatch(/^2 elements on “Ground floor”\. Dolva cannot undo/);
});

test('retrying a deletion asks for confirmation again', async () => {
  answer = () => ({ status: 'dialog', message: 'Answer it in Archicad' });
  await edits.runEdit({ op: 'ac.delete' }, ['a']);
  expect(messages).toEqual(['Delete element: Answer it in Archicad']);
  offers.Retry?.();
  expect(state().confirm?.title).toBe('Delete this element?');
  expect(sent).toHaveLength(1);
  // A change that the user didn't see when asked must not be deleted with the element.
  setLive({ revision: 's.2.b' });
  await state().confirm?.onConfirm();
  expect(sent[1]).toMatchObject({
    expected: { revision: 's.1.a' },
    operations: [{ op: 'ac.delete', ids: ['a'] }],
  });
});

test('edits are held while the agent works, and do not silently overwrite its changes', async () => {
  setLive({ agentBusy: true });
  await edits.runEdit(DRAG, ['a']);
  await edits.runEdit(DRAG, ['b']);
  expect(messages.at(-1)).toBe('Drag element: held until Dolva finishes');
  expect(sent).toEqual([]);

  setLive({ revision: 's.5.b' });
  expect(messages.at(-1)).toBe('Dolva has finished. Apply 2 queued edits in house.pln?');
  const stale = { status: 'stale', message: '', expected: 's.1.a', current: 's.5.b', ids: ['a'] } as const;
  answer = ({ expected }) => (expected.revision === 's.1.a' ? stale : done());
  offers.Apply?.();
  await vi.waitFor(() => expect(messages.at(-1)).toBe('1 queued edit is still held.'));
  expect(messages.at(-2)).toBe('Drag element: 1 element changed in Archicad since you selected it.');
  expect(state().pending).toMatchObject([{ ids: ['b'] }]);

  offers.Retry?.();
  await vi.waitFor(() => expect(sent.at(-1)?.expected.revision).toBe('s.5.b'));
});

test('an outline or a dimension that others have changed is not offered for another try, which would revert their change', async () => {
  answer = () => ({ status: 'stale', message: '', expected: 's.1.a', current: 's.2.b', ids: ['a'] });
  const reshape = (fields: object) =>
    edits.runEdit({ op: 'ac.geom', command: 'setGeometry', fields: { ...fields }, label: 'Move a node' }, [
      'a',
    ]);
  await reshape({ polygonOutline: [] });
  expect(messages).toEqual(['Move a node: 1 element changed in Archicad since you selected it.']);
  await edits.runEdit({ op: 'ac.dimension.replace', id: 'a', item: {}, label: 'Insert Dimension' }, ['a']);
  expect(offers).not.toHaveProperty('Retry');
  await reshape({ endCoordinate: { x: 1, y: 1 } });
  expect(offers).toHaveProperty('Retry');

  answer = () => ({ status: 'dialog', message: 'Answer it in Archicad' });
  await reshape({ polygonOutline: [] });
  setLive({ revision: 's.2.b' });
  offers.Retry?.();
  expect(sent.at(-1)?.expected.revision).toBe('s.1.a');
});

test('a newer edit waits behind a held one of the same elements, and other edits are sent at once', async () => {
  const set = (thickness: number) => ({ op: 'modify', fields: { Wall: { thickness } } }) as const;
  setLive({ agentBusy: true });
  await edits.runEdit(set(0.2), ['a', 'b']);
  setLive();
  state().setSelected(['a']);
  await edits.runEdit({ op: 'ac.projectNotes', set: { city: 'Lindau' }, label: 'Change the notes' });
  await edits.runEdit(set(0.3), ['c']);
  expect(sent).toHaveLength(2);
  expect(await edits.runEdit(set(0.4), ['b'])).toEqual({ status: 'waiting' });
  expect(messages.at(-1)).toBe('Dolva has finished. Apply 2 queued edits in house.pln?');
  await edits.applyPending();
  expect(sent.slice(2).map(({ operations }) => operations)).toMatchObject([
    [{ ids: ['a', 'b'], fields: { thickness: 0.2 } }],
    [{ ids: ['b'], fields: { thickness: 0.4 } }],
  ]);
});

test('a dialog shows itself why its edit was refused, except after the edit was held', async () => {
  const notes = { op: 'ac.projectNotes', set: { city: 'Lindau' } } as const;
  const spec = { op: 'batch', specs: [notes], label: 'Change the notes', isShownByCaller: true } as const;
  answer = () => ({ status: 'rejected', message: 'changed by others', failed: [] });
  await edits.runEdit(spec);
  expect(messages).toEqual([]);
  setLive({ agentBusy: true });
  await edits.runEdit(spec);
  setLive();
  await edits.applyPending();
  expect(messages).toContain('Change the notes: Archicad refused it (changed by others)');
});

test('an edit that was queued before a restart is sent without its outdated revision', async () => {
  setLive({ agentBusy: true });
  await edits.runEdit(DRAG, ['a']);
  setLive({ revision: 't.0.x' });
  await edits.applyPending();
  expect(sent).toMatchObject([{ expected: { revision: null }, operations: [{ ids: ['a'] }] }]);
});

test('a held edit is sent with the stories to which its numbers refer', async () => {
  const { stories } = state().plan as PlanDocument;
  setLive({ agentBusy: true });
  await edits.runCreate(CREATE);
  state().setPlan({ ...planOf([]), stories: [] }, null);
  setLive();
  await edits.applyPending();
  expect(sent).toMatchObject([{ stories }]);
});

test('a retry is sent with the stories to which its numbers refer', async () => {
  const { stories } = state().plan as PlanDocument;
  answer = () => ({ status: 'dialog', message: 'Answer it in Archicad' });
  await edits.runCreate(CREATE);
  state().setPlan({ ...planOf([]), stories: [] }, null);
  offers.Retry?.();
  await vi.waitFor(() => expect(sent).toMatchObject([{ stories }, { stories }]));
});

test('edits that could not be sent stay in the queue and remain drawn', async () => {
  setLive({ agentBusy: true });
  const created = edits.runCreate(CREATE);
  await expect(created).resolves.toMatchObject({ status: 'queued', created: [] });
  await edits.runEdit(DRAG, ['a']);
  const queue = state().pending;

  setLive({ state: 'offline', message: 'Archicad is closed' });
  await edits.applyPending();
  expect(messages.slice(-2)).toEqual([
    'Draw a wall: not done. Archicad is closed.',
    '2 queued edits are still held.',
  ]);
  setLive();
  answer = () => ({ status: 'dialog', message: 'Answer it in Archicad' });
  await edits.applyPending();
  expect(state().pending).toEqual(queue);
  // Both edits are drawn at their final position.
  expect(changes()).toMatchObject({
    added: [{ queued: true }],
    moved: [{ ids: new Set(['a']) }],
  });

  offers.Discard?.();
  expect(changes()).toMatchObject({ added: [], moved: [] });
});

test('a new element that Archicad did not accept can be sent again, except when its text is kept elsewhere', async () => {
  answer = () => ({ status: 'dialog', message: 'Answer it in Archicad' });
  await edits.runCreate({ ...CREATE, isKept: true });
  // No retry is offered, because the dialog is still open.
  await edits.runEdit({ op: 'ac.projectNotes', set: { city: 'Lindau' }, label: 'Change the notes' });
  expect(offers).toEqual({});
  await edits.runCreate(CREATE);
  expect(changes().added).toEqual([]);
  answer = () => done({ created: ['w'] });
  offers.Retry?.();
  await vi.waitFor(() => expect(state().sent).toMatchObject([{ id: CREATE.key, ids: ['w'] }]));
  expect(sent.at(-1)?.operations).toEqual(sent.at(-2)?.operations);
});

test('stored edits that have no known operation are ignored, and the others are still applied', async () => {
  const stored = { label: 'Drag', createdAt: 1, ids: ['a'], databaseId: null, revision: 's.1.a' };
  kept = {
    old: { ...stored, id: 'old', spec: { type: 'move', by: [1, 0, 0] } },
    torn: { ...stored, id: 'torn', spec: null },
    good: { ...stored, id: 'good', spec: { op: 'ac.move', by: [2, 0, 0] } },
  };
  edits.end();
  edits = createArchicadEdits(store);
  await vi.waitFor(() => expect(state().pending).toHaveLength(1));
  await edits.applyPending();
  expect(sent.map(({ operations }) => operations)).toEqual([[{ op: 'ac.move', ids: ['a'], by: [2, 0, 0] }]]);
});

test('an edit of a worksheet is sent to that worksheet, even if another view is shown by then', async () => {
  const view = { name: '', scale: 20, editable: true, elements: [planElement('Line', 'l')] };
  state().setDatabase('w', { status: 'ready', view: view as unknown as ViewDrawing });
  state().openView({ id: 'db:w', kind: 'database', dbKind: 'Worksheet', title: '', databaseId: 'w' });
  setLive({ agentBusy: true });
  await edits.runEdit({ op: 'modify', fields: { Line: { linePenIndex: 3 } } }, ['l']);
  state().activateView('plan:0');
  setLive();
  await edits.applyPending();
  expect(sent).toMatchObject([{ databaseId: 'w', operations: [{ elementType: 'Line', ids: ['l'] }] }]);
  expect(state().databases.get('w')?.stale).toBe(true);
  await edits.runEdit({ op: 'ac.delete' }, ['l']);
  expect(sent.at(-1)?.databaseId).toBe('w');
  // The line stays hidden until the worksheet has been read again.
  expect(state().sent.at(-1)).toMatchObject({ spec: { op: 'ac.delete' }, ids: ['l'] });
});

const CREATE: CreateSpec = {
  op: 'create',
  key: 'new',
  label: 'Draw a wall',
  kind: 'Wall',
  items: [{}],
  story: 0,
  ghost: [{ kind: 'path', points: [] }],
};

test('new elements stay drawn until the plan contains them, and only a few are created at a time', async () => {
  answer = ({ key }) => done({ created: [key], createdByOp: [[key, null]] });
  const all = Array.from({ length: 9 }, (_, at) => edits.runCreate({ ...CREATE, key: `${at}` }));
  expect(await all[8]).toMatchObject({ status: 'failed', created: [] });
  expect(messages).toEqual(['Draw a wall: Archicad is still placing what you drew: wait a moment.']);
  const results = await Promise.all(all.slice(0, 8));
  expect(results.map(({ created }) => created[0])).toEqual(sent.map(({ key }) => key));
  expect(state().sent.map(({ ids }) => ids)).toEqual(sent.map(({ key }) => [key]));
  offers.Retry?.();
  await vi.waitFor(() => expect(sent).toHaveLength(9));
});

test('copies are selected, and elements that Archicad replaced stay selected', async () => {
  state().setSelected(['a', 'b']);
  answer = () => done({ replaced: [['a', 'a2']] });
  await edits.runEdit(DRAG);
  expect(state().selected).toEqual(['a2', 'b']);
  await edits.runEdit({ ...DRAG, ids: ['c'] });
  expect(sent.at(-1)?.operations).toEqual([{ op: 'ac.move', ids: ['c'], by: [1, 0, 0] }]);
  expect(state().lastTransform).toEqual(DRAG);
  answer = () => done({ created: ['d'] });
  await edits.runEdit({ ...DRAG, copy: true });
  expect(state().selected).toEqual(['d']);
  await edits.runEdit({ ...DRAG, copy: true, keepSelection: true });
  expect(state().selected).toEqual(['d']);
});

test('a new property group is offered until its creation is undone', async () => {
  const label = groupCreationLabel('Costs');
  noteGroupStep(store, label, true);
  const undo = async () => done({ undo: { ...NO_UNDO, redoLabel: label } });
  const redo = async () => done({ undo: { ...NO_UNDO, undoLabel: label } });
  globalThis.dolva = fakeDolva({ archicad: { undo, redo } }).api;
  await edits.undo();
  expect(createdGroupsOf(store)).toEqual([]);
  await edits.redo();
  expect(createdGroupsOf(store)).toEqual(['Costs']);
});

test('after an undo that was impossible, the next one asks before it takes an older step', async () => {
  const older = { ...NO_UNDO, canUndo: true, undoKey: 'k1', undoLabel: 'Drag element' };
  const asked: unknown[] = [];
  const undo = async (_path: string, options: unknown): Promise<ArchicadOpsOutcome> => {
    asked.push(options);
    return asked.length === 1 ? { status: 'not_undoable', message: 'No', undo: older } : done();
  };
  globalThis.dolva = fakeDolva({ archicad: { undo } }).api;
  await edits.undo();
  await edits.undo();
  expect(asked).toHaveLength(1);
  expect(state().confirm).toMatchObject({ title: 'Undo “Drag element” instead?' });
  state().confirm?.onConfirm();
  await vi.waitFor(() => expect(asked[1]).toEqual({ key: 'k1' }));

  // After a new edit, the keys mean that edit, even if it has the same label.
  asked.length = 0;
  await edits.undo();
  state().setUndo({ ...older, undoKey: 'k2' });
  await edits.undo();
  expect(asked).toHaveLength(2);
});

test('nothing is offered to undo after a restart of Archicad', async () => {
  vi.spyOn(dolva.archicad, 'undoState').mockResolvedValue(NO_UNDO);
  state().setUndo({ ...NO_UNDO, canUndo: true, undoLabel: 'Drag element' });
  setLive({ revision: 't.0.a' });
  await vi.waitFor(() => expect(state().undo).toEqual(NO_UNDO));
});

test('saving waits until Archicad has everything that was drawn before', async () => {
  let respond = (_outcome: ArchicadOpsOutcome) => {};
  answer = () => new Promise((resolve) => (respond = resolve));
  const save = vi.spyOn(dolva.archicad, 'save').mockResolvedValue({ status: 'ok' });
  void edits.runCreate(CREATE);
  const saved = edits.save();
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect(save).not.toHaveBeenCalled();
  respond(done());
  expect(await saved).toMatchObject({ status: 'done' });
});
