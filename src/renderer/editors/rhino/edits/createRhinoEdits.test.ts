import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RhinoOpsBatch, RhinoOpsReply, RhinoOpsResult } from '../../../../shared/cad/rhino/operations';
import { fakeDolva } from '../../../dev/fakeDolva';
import type { RhinoDocStore } from '../editorTypes';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { PATH, rhinoLive, rhinoObject, rhinoPackage } from '../testing/records';
import { createRhinoEdits } from './createRhinoEdits';

const BUSY = { status: 'busy', message: 'Dolva is working in this model.' } as const;
const remove = (...ids: string[]) => [{ op: 'rh.delete', ids }] as const;

let store: RhinoDocStore;
let edits: ReturnType<typeof createRhinoEdits>;
let sent: RhinoOpsBatch[];
let answer: (batch: RhinoOpsBatch) => RhinoOpsResult<RhinoOpsReply>;
let undo: RhinoOpsResult;
let told: string[];
const state = () => store.getState();

beforeEach(() => {
  vi.useFakeTimers();
  [sent, told] = [[], []];
  answer = () => ({ status: 'ok', result: {} });
  globalThis.dolva = fakeDolva({
    rhino: {
      async ops(_path, batch) {
        sent.push(batch);
        return answer(batch);
      },
      undo: async () => undo,
    },
  }).api;
  for (const kind of ['message', 'error'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => `${told.push(`${kind}: ${text}`)}`);
  }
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

test('an edit waits for the agent, and is told when somebody else was quicker', async () => {
  answer = () => BUSY;
  state().setLive(rhinoLive({ agentBusy: true }));
  state().hideOptimistically(['a']);
  expect(await edits.run('Delete', remove('a'))).toEqual({ became: 'waiting' });
  expect(told).toEqual(['message: Delete will apply when Dolva finishes in this model.']);
  expect([...state().optimisticHidden]).toEqual(['a']);

  answer = () => ({ status: 'stale', message: 'The model has changed.', ids: ['a'] });
  state().setLive(rhinoLive({ counter: 7 }));
  await vi.waitFor(() => expect(state().optimisticHidden.size).toBe(0));
  expect(told.at(-1)).toBe('error: Delete: changed in Rhino since you started. Try again.');
  expect(sent.at(-1)?.expected?.counter).toBe(7);
  expect(state().pending).toEqual([]);
});

test('no waiting edit is lost when Rhino is still not free, and none overtakes another', async () => {
  answer = () => BUSY;
  // The link has not told of the agent yet.
  await edits.run('Delete', remove('a'));
  await edits.run('Delete', remove('b'));
  await vi.advanceTimersByTimeAsync(3000);
  expect(state().pending).toHaveLength(2);
  sent = [];
  answer = () => ({ status: 'ok', result: { counter: 9 } });
  await vi.advanceTimersByTimeAsync(3000);
  expect(sent.map(({ operations }) => operations)).toEqual([remove('a'), remove('b')]);
  // By now the first one has changed the document.
  expect(sent.map(({ expected }) => expected?.counter)).toEqual([1, 9]);
  expect(new Set(sent.map(({ key }) => key)).size).toBe(2);
});

test('an answer that got lost is asked for again under the same key', async () => {
  answer = () => (sent.length === 1 ? { status: 'unknown', message: '' } : { status: 'ok', result: {} });
  const edited = edits.run('Delete', remove('a'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(await edited).toEqual({ became: 'done', reply: {} });
  expect(sent[1]).toEqual(sent[0]);
  expect(told).toEqual([]);
});

test('what can’t be done now is said, and nothing stays hidden for it', async () => {
  undo = { status: 'rejected', code: 'undo_unavailable', message: 'Nothing to undo.' };
  await edits.undo();
  undo = BUSY;
  await edits.undo();
  state().setLive(rhinoLive({ state: 'offline' }));
  state().hideOptimistically(['a']);
  await edits.run('Delete', remove('a'));
  await edits.undo();
  expect(state().optimisticHidden.size).toBe(0);
  expect(sent).toEqual([]);
  expect(told).toEqual([
    'message: Nothing to undo.',
    'error: Undo: Dolva is working in this model.',
    'error: Open this model in Rhino to edit it here.',
  ]);
});
