import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState } from '../../../../../shared/cad/archicad/link';
import type { PlanLayer } from '../../../../../shared/cad/plan';
import { fakeDolva } from '../../../../dev/fakeDolva';
import { planOf } from '../../../../plans/testing/planOf';
import { createArchicadEditorStore } from '../../store/createArchicadEditorStore';
import { noPlacedElements } from '../toolSession';
import { followDrawSettings } from './followDrawSettings';

const KEY = 'ui.archicad.toolSettings';
const WALL = { method: 'single', values: { height: 2.5 } };
const requested = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  requested.mockReset();
  const call = async (request: { command: string; parameters: { elementTypes: string[] } }) => {
    requested(request.command);
    const entry = (type: string) =>
      type === 'Door' ? { error: { message: 'No doors' } } : { layerIndex: 1, details: { type } };
    return { ok: true as const, result: { defaults: request.parameters.elementTypes.map(entry) } };
  };
  globalThis.dolva = fakeDolva({ archicad: { call: call as never } }).api;
});
afterEach(() => vi.useRealTimers());

test('the settings of 40 projects are stored, including changes made just before a tab is closed', async () => {
  const damaged = { wall: WALL, beam: 'none', line: { method: 3 } };
  const old = Object.entries({ '/mine.pln': damaged }).concat(
    Array.from({ length: 40 }, (_, at) => [`/${at}.pln`, { wall: WALL } as never]),
  );
  await dolva.store.set(KEY, Object.fromEntries(old.reverse()));
  const store = createArchicadEditorStore('/mine.pln');
  const end = followDrawSettings(store, noPlacedElements());
  await vi.waitFor(() => expect(store.getState().drawSettings).toEqual({ wall: WALL }));
  const door = { method: 'place', values: { width: 1 } };
  store.getState().setDrawSettings('door', door);
  end();
  await vi.advanceTimersByTimeAsync(0);
  const kept = (await dolva.store.get(KEY)) as Record<string, unknown>;
  expect(Object.keys(kept)).toHaveLength(40);
  expect(Object.entries(kept)[0]).toEqual(['/mine.pln', { wall: WALL, door }]);
});

test('a tool keeps its layer if the number changes, and loses it if the layer is deleted', async () => {
  const layer = (index: number, guid: string) => ({ index, guid, name: guid, hidden: false });
  const planWith = (...layers: PlanLayer[]) => planOf([], { layers });
  const store = createArchicadEditorStore('/mine.pln');
  store.getState().setPlan(planWith(layer(1, 'Walls'), layer(2, 'Roofs')), null);
  const end = followDrawSettings(store, noPlacedElements());
  const layerOf = () => store.getState().drawSettings.wall?.values;
  const choose = (layerIndex: number) =>
    store.getState().setDrawSettings('wall', { ...WALL, values: { height: 2.5, layerIndex } });
  choose(2);
  store.getState().setPlan(planWith(layer(2, 'Walls'), layer(3, 'Roofs')), null);
  expect(layerOf()).toEqual({ height: 2.5, layerIndex: 3 });
  choose(2);
  end();
  await vi.advanceTimersByTimeAsync(0);

  // The number belongs to another layer when the project is opened again.
  const reopened = createArchicadEditorStore('/mine.pln');
  const endAgain = followDrawSettings(reopened, noPlacedElements());
  await vi.waitFor(() => expect(reopened.getState().drawSettings.wall).toBeDefined());
  reopened.getState().setPlan(planWith(layer(2, 'Demolition')), null);
  expect(reopened.getState().drawSettings.wall?.values).toEqual({ height: 2.5 });
  endAgain();
});

test("Archicad's tool defaults are read with the project, and again when a tool starts after a change", async () => {
  const store = createArchicadEditorStore('/mine.pln');
  const end = followDrawSettings(store, noPlacedElements());
  const addon = { kind: 'dolva', version: '1.7.4-dolva.7', ok: true };
  store.getState().setLive({ state: 'live', addon, revision: '1' } as ArchicadLiveState);
  await vi.waitFor(() =>
    expect(store.getState().toolDefaults).toMatchObject({
      wall: { layerIndex: 1, details: { type: 'Wall' } },
    }),
  );
  expect(store.getState().toolDefaults).not.toHaveProperty('door');
  store.getState().setLive({ state: 'live', addon, revision: '2' } as ArchicadLiveState);
  expect(requested).toHaveBeenCalledTimes(1);
  store.getState().setDrawTool('wall');
  expect(requested).toHaveBeenCalledTimes(2);
  end();
});
