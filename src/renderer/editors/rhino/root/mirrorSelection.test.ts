import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import type { RhinoDocStore } from '../editorTypes';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { PATH, rhinoPackage } from '../testing/records';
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

beforeEach(() => {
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
afterEach(() => mirrored.end());

test('a user who selects faster than Rhino responds keeps the latest selection', async () => {
  for (const id of ['a', 'b', 'c']) mirrored.select([id]);
  report(['a']);
  expect(selected()).toEqual(['c']);
  respond();
  await vi.waitFor(() => expect(sent()).toEqual([['a'], ['c']]));
  report(['c']);
  respond();
  expect(selected()).toEqual(['c']);
});

test('objects that Rhino refuses to select are not selected here either', async () => {
  mirrored.select(['a', 'locked']);
  report(['a']);
  respond();
  await vi.waitFor(() => expect(selected()).toEqual(['a']));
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
