import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  RhinoExpectation,
  RhinoOpsBatch,
  RhinoOpsReply,
  RhinoOpsResult,
} from '../../../../shared/cad/rhino/operations';
import { fakeDolva } from '../../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import type { RhinoDocStore } from '../editorTypes';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { rhinoVisibilityFilter } from '../store/visibility';
import { PATH, rhinoLive, rhinoObject, rhinoPackage, rhinoPatch } from '../testing/records';
import { createRhinoEdits } from './createRhinoEdits';

const BUSY = { status: 'busy', message: 'Dolva is working in this model.' } as const;
const remove = (...ids: string[]) => [{ op: 'rh.delete', ids }] as const;

let store: RhinoDocStore;
let edits: ReturnType<typeof createRhinoEdits>;
let sent: RhinoOpsBatch[];
let answer: (batch: RhinoOpsBatch) => RhinoOpsResult<RhinoOpsReply> | Promise<RhinoOpsResult<RhinoOpsReply>>;
let undo: RhinoOpsResult;
let undone: (RhinoExpectation | null | undefined)[];
/** Number of edits that had been sent when the document was saved. */
let sentWhenSaved: number;
let toasts: ShownToasts;
const state = () => store.getState();

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  undone = [];
  answer = () => ({ status: 'ok', result: {} });
  globalThis.dolva = fakeDolva({
    rhino: {
      async ops(_path, batch) {
        sent.push(batch);
        return answer(batch);
      },
      async save() {
        sentWhenSaved = sent.length;
        return { status: 'ok', result: {} };
      },
      async undo(_path, expected) {
        undone.push(expected);
        return undo;
      },
    },
  }).api;
  toasts = spyOnToasts();
  store = createRhinoDocStore(PATH);
  state().setPackage(
    rhinoPackage(
      'live',
      ['a', 'b'].map((id) => rhinoObject(id)),
    ),
  );
  state().setLive(rhinoLive());
  edits = createRhinoEdits(store);
});
afterEach(() => {
  edits.end();
  vi.useRealTimers();
});

test('an edit waits for the agent, and is rejected if the objects have changed meanwhile', async () => {
  answer = () => BUSY;
  state().setLive(rhinoLive({ agentBusy: true }));
  const isShown = (id: string) => rhinoVisibilityFilter(state())(id);
  expect(await edits.run('Delete', remove('a'))).toEqual({ status: 'waiting' });
  expect(toasts.texts).toEqual(['Delete: held until Dolva finishes']);
  expect(isShown('a')).toBe(false);

  answer = () => ({ status: 'stale', message: 'The model has changed.', ids: ['a'] });
  state().applyPatch(rhinoPatch({ reach: { from: 'one.0', to: 'one.7' } }));
  state().setLive(rhinoLive({ counter: 7 }));
  toasts.press('Apply');
  await vi.waitFor(() => expect(isShown('a')).toBe(true));
  expect(toasts.texts.at(-1)).toBe('Delete: changed in Rhino since you started. Try again.');
  expect(sent.at(-1)?.expected?.counter).toBe(7);
  expect(state().pending).toEqual([]);
});

test('a drawing that waits for the agent is not sent in another unit', async () => {
  answer = () => BUSY;
  state().setLive(rhinoLive({ agentBusy: true }));
  await edits.run('Line', [{ op: 'rh.create', kind: 'line', from: [0, 0, 0], to: [1000, 0, 0] }]);
  const { catalog } = state();
  if (!catalog) throw new Error('there is no catalog');
  state().applyPatch({ ...rhinoPatch(), catalog: { ...catalog, unit_scale_m: catalog.unit_scale_m * 1000 } });
  const { length } = sent;
  state().setLive(rhinoLive());
  toasts.press('Apply');
  await vi.waitFor(() => expect(state().pending).toEqual([]));
  expect(sent).toHaveLength(length);
  expect(toasts.texts.at(-1)).toMatch('Line: the unit of the model has changed since');
});

test('a newer edit waits behind one of the same objects that waited for the agent', async () => {
  const rename = (id: string, name: string) => [{ op: 'rh.attributes', ids: [id], set: { name } }] as const;
  answer = () => BUSY;
  state().setLive(rhinoLive({ agentBusy: true }));
  await edits.run('Rename', rename('a', 'Old'));
  answer = () => ({ status: 'ok', result: {} });
  state().setLive(rhinoLive());
  sent = [];
  await edits.run('Rename', rename('b', 'Oak'));
  await edits.run('Rename', rename('a', 'New'));
  expect(toasts.texts.at(-1)).toMatch('Dolva has finished. Apply 2 queued edits');
  await edits.applyPending();
  expect(sent.map(({ operations }) => operations)).toEqual([
    rename('b', 'Oak'),
    rename('a', 'Old'),
    rename('a', 'New'),
  ]);
});

test('edits that wait for a command in Rhino are sent automatically and in order', async () => {
  answer = () => ({ status: 'command_running', message: 'Rhino runs Line.', prompt: 'Start of line' });
  // The connection has not reported the running command yet.
  await edits.run('Delete', remove('a'));
  await edits.run('Delete', remove('b'));
  await vi.advanceTimersByTimeAsync(3000);
  expect(state().pending).toHaveLength(2);
  sent = [];
  answer = () => ({ status: 'ok', result: {} });
  await vi.advanceTimersByTimeAsync(3000);
  expect(sent.map(({ operations }) => operations)).toEqual([remove('a'), remove('b')]);
  expect(new Set(sent.map(({ key }) => key)).size).toBe(2);
});

test('edits that wait for a command need a confirmation if the document has been opened again', async () => {
  answer = () => ({ status: 'command_running', message: 'Rhino runs Line.', prompt: 'Start of line' });
  await edits.run('Delete', remove('a'));
  sent = [];
  answer = () => ({ status: 'ok', result: {} });
  state().setLive(rhinoLive({ state: 'offline' }));
  state().setLive(rhinoLive({ session: 'two' }));
  await vi.advanceTimersByTimeAsync(3000);
  expect(sent).toEqual([]);
  toasts.press('Apply');
  await vi.waitFor(() => expect(sent).toHaveLength(1));
});

test('an edit whose response got lost can be sent again with the same key', async () => {
  answer = () => ({ status: 'unknown', message: '' });
  expect(await edits.run('Delete', remove('a'))).toMatchObject({ status: 'unknown' });
  toasts.press('Retry');
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(sent[1]).toEqual(sent[0]);
});

test('Rhino learns what the user saw, and a typed value that it refuses can replace the newer one', async () => {
  state().setLive(rhinoLive({ counter: 9 }));
  // The tab doesn't show the newer state yet.
  const since = edits.now();
  answer = ({ expected }) =>
    expected?.counter === 9
      ? { status: 'ok', result: {} }
      : { status: 'stale', message: 'The model has changed.', ids: ['a'] };
  await edits.run('Delete', remove('a'), since);
  await edits.run('Rename', [{ op: 'rh.attributes', ids: ['a'], set: { name: 'Oak' } }], since);
  expect(toasts.texts).toEqual(
    ['Delete', 'Rename'].map((label) => `${label}: changed in Rhino since you started. Try again.`),
  );
  expect(sent.map(({ expected }) => expected)).toEqual([since, since]);
  state().applyPatch(rhinoPatch({ reach: { from: 'one.0', to: 'one.9' } }));
  toasts.press('Retry');
  await vi.waitFor(() => expect(sent.at(-1)).toMatchObject({ label: 'Rename', expected: { counter: 9 } }));
});

test("a drawn object that Rhino can't accept is kept for a retry", async () => {
  const point = [{ op: 'rh.create', kind: 'point', point: [0, 0, 0] }] as const;
  state().setLive(rhinoLive({ state: 'offline' }));
  await edits.run('Point', point);
  expect(sent).toEqual([]);
  state().setPackage(rhinoPackage('live', []));
  state().setLive(rhinoLive());
  answer = () => ({ status: 'dialog', message: 'Rhino is busy. Try again in a moment.' });
  toasts.press('Retry');
  await vi.waitFor(() => expect(toasts.texts.at(-1)).toMatch('Rhino is busy.'));
  answer = () => ({ status: 'ok', result: {} });
  toasts.press('Retry');
  await vi.waitFor(() => expect(sent.map(({ operations }) => operations)).toEqual([point, point]));
});

test('an undo takes back the edit that is still running, and later edits wait for it', async () => {
  undo = { status: 'ok', result: {} };
  const { session } = rhinoLive();
  const responses: ((result: RhinoOpsResult<RhinoOpsReply>) => void)[] = [];
  answer = () => new Promise((respond) => responses.push(respond));
  const steps = () => [sent.length, undone.length];
  const done = edits.run('Move', remove('a'));
  const undoing = edits.undo();
  void edits.run('Delete', remove('b'));
  await vi.advanceTimersByTimeAsync(500);
  expect(steps()).toEqual([1, 0]);
  expect(toasts.texts).toEqual(['Undo waits until Rhino has finished the last edit.']);
  responses[0]?.({ status: 'ok', result: { counter: 5 } });
  await Promise.all([done, undoing]);
  expect(undone).toEqual([{ session, counter: 5 }]);

  // Rhino refuses the second edit, so its undo must not take back an older one.
  const nothing = edits.undo();
  await vi.advanceTimersByTimeAsync(0);
  expect(steps()).toEqual([2, 1]);
  responses[1]?.({ status: 'rejected', code: 'rejected', message: 'The object is locked.' });
  expect(await nothing).toMatchObject({ status: 'refused' });
  expect(steps()).toEqual([2, 1]);
});

test('the undo of an edit that waits for Rhino discards it', async () => {
  answer = () => ({ status: 'command_running', message: 'Rhino runs Line.', prompt: 'Start of line' });
  const copying = edits.run('Copy', remove('a'));
  await copying;
  await edits.run('Delete', remove('b'));
  state().setCommand({ active: true, depth: 1, name: 'Line', prompt: '', dialog: false });
  await edits.undo();
  expect(state().pending.map(({ label }) => label)).toEqual(['Copy']);
  await edits.undo(copying);
  expect(state().pending).toEqual([]);
  expect(undone).toEqual([]);
});

test('while data for the last edit is being read, nothing is undone, and saving waits', async () => {
  let read = () => {};
  const preparing = edits.prepare(
    new Promise<void>((resolve) => {
      read = resolve;
    }),
  );
  await edits.undo();
  expect(undone).toEqual([]);
  expect(toasts.texts).toEqual([
    'Undo: the last edit is still being sent to Rhino. Try again when it is done.',
  ]);
  const editing = preparing.then(() => edits.run('Notes', [{ op: 'rh.notes', text: 'By others.' }]));
  const saving = edits.save();
  read();
  await Promise.all([editing, saving]);
  expect(sentWhenSaved).toBe(1);
  undo = { status: 'ok', result: {} };
  await edits.undo();
  expect(undone).toHaveLength(1);
});

test('objects that Rhino has not deleted are shown again', async () => {
  await edits.run('Delete', remove('a', 'b'));
  expect([...state().optimisticHidden]).toEqual(['a', 'b']);
  state().applyPatch(rhinoPatch({ removed: ['a'] }));
  expect([...state().optimisticHidden]).toEqual(['b']);
  await vi.advanceTimersByTimeAsync(2000);
  expect(state().optimisticHidden.size).toBe(0);
});

test('an open document can be edited while its objects are still being read', async () => {
  edits.end();
  store = createRhinoDocStore(PATH);
  state().setLive(rhinoLive());
  edits = createRhinoEdits(store);
  await edits.run('Delete', remove('a'));
  expect(sent).toHaveLength(1);
});

test('a refused edit shows the reason, and its objects stay visible and selected', async () => {
  undo = { status: 'rejected', code: 'undo_unavailable', message: 'Nothing to undo.' };
  await edits.undo();
  undo = BUSY;
  await edits.undo();
  state().setLive(rhinoLive({ state: 'offline' }));
  state().setSelected(['a']);
  await edits.run('Delete', remove('a'));
  await edits.undo();
  expect(state().optimisticHidden.size).toBe(0);
  expect([...state().selected]).toEqual(['a']);
  expect(sent).toEqual([]);
  expect(toasts.texts).toEqual([
    'Nothing to undo.',
    'Undo: Dolva is working in this model.',
    'Delete: Open this model in Rhino to edit it here.',
  ]);
});
