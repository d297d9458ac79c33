import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import type { Stop } from '../../../../shared/lifecycle';
import { planOf } from '../../../plans/testing/planOf';
import type { ArchicadEditorStore, ShownModel } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { activeView } from '../store/readers';
import { followModel3d } from './followModel3d';

let store: ArchicadEditorStore;
let stop: Stop;
const exported = vi.fn(async () => {});
const state = () => store.getState();
const follow = (modelTo: string) =>
  state().setLive({ state: 'live', patchedTo: modelTo, modelTo } as ArchicadLiveState);

beforeEach(() => {
  vi.useFakeTimers();
  exported.mockReset();
  store = createArchicadEditorStore('/house.pln');
  state().setPlan(planOf([]), null);
  const model = { refresh: exported } as unknown as ShownModel;
  stop = followModel3d(store, () => (activeView(state())?.kind === '3d' ? model : null));
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

test('a model that is up to date is not exported again', async () => {
  follow('s.3.a');
  state().activateView('3d');
  state().setModelRevision('s.3.a');
  state().setModelLoad('loaded');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(exported).not.toHaveBeenCalled();
});

test('after several changes, the model is exported once, when the 3D view is opened', async () => {
  follow('s.1.a');
  state().setModelRevision('s.1.a');
  state().setModelLoad('loaded');
  follow('s.2.a');
  await vi.advanceTimersByTimeAsync(3000);
  follow('s.3.a');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(exported).not.toHaveBeenCalled();
  exported.mockImplementation(async () => state().setModelRevision('s.3.a'));
  state().activateView('3d');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(exported).toHaveBeenCalledTimes(1);
});
