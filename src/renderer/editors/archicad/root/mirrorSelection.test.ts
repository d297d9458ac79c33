import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  ArchicadLiveState,
  ArchicadSelection,
  ArchicadUiRequest,
} from '../../../../shared/cad/archicad/link';
import type { Stop } from '../../../../shared/lifecycle';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import type { ArchicadEditorStore } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { setArchicadPref } from '../uiPrefs';
import { mirrorSelection } from './mirrorSelection';

const PATH = '/house.pln';

let page: FakeDolva;
let store: ArchicadEditorStore;
let stop: Stop;

const selected = () => store.getState().selected;
const requests = () =>
  page.calls.filter(({ method }) => method === 'archicad.ui').map(({ args }) => args[1] as ArchicadUiRequest);
let answer: () => Promise<{ ok: true }>;
let sequence = 0;
/** Reports a selection in Archicad, and returns a function that reports that the user has made it. */
const begin = (guids: readonly string[], truncated = false) => {
  sequence += 1;
  const selection = { path: PATH, sequence, guids, truncated, selectedCount: guids.length };
  const push = (isByUser: boolean) =>
    page.push('models.onArchicadSelection', { ...selection, isByUser } satisfies ArchicadSelection);
  push(false);
  return () => push(true);
};
const report = (guids: readonly string[], truncated = false) => begin(guids, truncated)();

beforeEach(() => {
  vi.useFakeTimers();
  answer = async () => ({ ok: true });
  const elements = ['a', 'b', 'c'].map((guid) => ({ elementId: { guid } }));
  page = fakeDolva({
    archicad: { ui: () => answer(), call: async () => ({ ok: true, result: { elements } }) },
  });
  globalThis.dolva = page.api;
  store = createArchicadEditorStore(PATH);
  store.getState().setLive({ state: 'live' } as ArchicadLiveState);
  stop = mirrorSelection(store);
});

afterEach(() => {
  stop();
  vi.useRealTimers();
  setArchicadPref('mirrorSelection', true);
});

test('only the latest selection is sent to Archicad, and its echo is ignored', async () => {
  store.getState().pick('a', false);
  vi.advanceTimersByTime(200);
  store.getState().pick('b', false);
  await vi.advanceTimersByTimeAsync(300);
  expect(requests()).toEqual([{ route: 'select', body: { guids: ['b'] } }]);
  report([]);
  report(['b']);
  expect(selected()).toEqual(['b']);

  // Archicad reports several elements one after another.
  store.getState().pickMany(['a', 'c'], false);
  await vi.advanceTimersByTimeAsync(300);
  for (const guids of [[], ['a'], ['a', 'c']]) {
    report(guids);
    expect(selected()).toEqual(['a', 'c']);
  }

  store.getState().setSelected([]);
  await vi.advanceTimersByTimeAsync(300);
  expect(requests().at(-1)).toEqual({ route: 'deselect', body: {} });
});

test('a slow Archicad gets only the selection that is still valid when it responds', async () => {
  let respond = () => {};
  const answered = new Promise<{ ok: true }>((resolve) => {
    respond = () => resolve({ ok: true });
  });
  answer = () => answered;
  for (const id of ['a', 'b', 'c']) {
    store.getState().pick(id, false);
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(requests()).toHaveLength(1);
  // Archicad reports the first selection long after it was sent.
  report(['a']);
  respond();
  await vi.advanceTimersByTimeAsync(1000);
  report([]);
  expect(selected()).toEqual(['c']);
  expect(requests().map(({ body }) => body)).toEqual([{ guids: ['a'] }, { guids: ['c'] }]);
});

test('a selection made in Archicad is adopted completely, or not at all if mirroring is off', async () => {
  report(['a']);
  expect(selected()).toEqual(['a']);
  report(['a', 'b'], true);
  await vi.waitFor(() => expect(selected()).toEqual(['a', 'b', 'c']));
  vi.advanceTimersByTime(1000);
  expect(requests()).toEqual([]);

  setArchicadPref('mirrorSelection', false);
  report(['x']);
  expect(selected()).toEqual(['a', 'b', 'c']);
});

test('a newer selection in Archicad is not replaced by an older one from the editor', async () => {
  report(['a']);
  store.getState().setSelected([]);
  await vi.advanceTimersByTimeAsync(250);
  const confirm = begin(['b']);
  await vi.advanceTimersByTimeAsync(400);
  confirm();
  await vi.advanceTimersByTimeAsync(2000);
  expect(selected()).toEqual(['b']);
  expect(requests()).toEqual([]);

  // Archicad has only selected what an edit created, so the report isn't confirmed.
  store.getState().setSelected(['a']);
  begin(['c']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests()).toEqual([{ route: 'select', body: { guids: ['a'] } }]);
});

test('a selection in Archicad that the one from the editor has already replaced is not adopted', async () => {
  report(['a']);
  store.getState().setSelected([]);
  await vi.advanceTimersByTimeAsync(300);
  const confirm = begin(['b']);
  begin([]);
  confirm();
  expect(selected()).toEqual([]);
});
