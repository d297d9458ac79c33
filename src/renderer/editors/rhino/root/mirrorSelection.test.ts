import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import type { RhinoDocStore } from '../editorTypes';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { PATH, rhinoObject, rhinoPackage } from '../testing/records';
import { mirrorSelection } from './mirrorSelection';

let page: FakeDolva;
let store: RhinoDocStore;
let mirrored: ReturnType<typeof mirrorSelection>;
/** Lets Rhino respond to the last request. */
let respond = () => {};

const selected = () => [...store.getState().selected];
const sent = () => page.calls.map(({ args }) => args[1]);
const report = (ids: readonly string[], truncated = false) =>
  page.push('models.onRhinoSelection', { path: PATH, seq: 0, ids, truncated });

/** Lets Rhino respond, and waits until all its reports must have arrived. */
const settle = async () => {
  respond();
  await vi.advanceTimersByTimeAsync(500);
};

beforeEach(() => {
  vi.useFakeTimers();
  const select = () =>
    new Promise<{ status: 'ok'; result: object }>((resolve) => {
      respond = () => resolve({ status: 'ok', result: {} });
    });
  page = fakeDolva({ rhino: { select } });
  globalThis.dolva = page.api;
  store = createRhinoDocStore(PATH);
  store.getState().setPackage(rhinoPackage('live', []));
  mirrored = mirrorSelection(store);
});
afterEach(() => {
  mirrored.end();
  vi.useRealTimers();
});

test('a user who selects faster than Rhino responds keeps the latest selection', async () => {
  for (const ids of [['a'], ['b'], ['a', 'c']]) mirrored.select(ids);
  await settle();
  expect(sent()).toEqual([['a'], ['a', 'c']]);
  // This report belongs to the first selection.
  report(['a']);
  respond();
  await vi.advanceTimersByTimeAsync(50);
  expect(selected()).toEqual(['a', 'c']);
  report(['a', 'c']);
  await settle();
  expect(selected()).toEqual(['a', 'c']);
});

test("the user can't select locked objects", async () => {
  store
    .getState()
    .setPackage(rhinoPackage('live', [rhinoObject('a'), rhinoObject('locked', { locked: true })]));
  mirrored.select(['a', 'locked']);
  expect(selected()).toEqual(['a']);
  expect(sent()).toEqual([['a']]);
});

test.each([
  ['objects that Rhino refuses to select are not selected here either', ['a']],
  ['a selection made in Rhino meanwhile is shown', ['b']],
])('%s', async (_, ids) => {
  mirrored.select(['a', 'refused']);
  report(['a']);
  report(ids);
  expect(selected()).toEqual(['a', 'refused']);
  await settle();
  expect(selected()).toEqual(ids);
});

test('a selection made in Rhino is shown, unless it only begins like the one shown', () => {
  report(['a', 'b']);
  expect(selected()).toEqual(['a', 'b']);
  report(['a'], true);
  expect(selected()).toEqual(['a', 'b']);
  report(['a']);
  expect(selected()).toEqual(['a']);
  expect(sent()).toEqual([]);
});
