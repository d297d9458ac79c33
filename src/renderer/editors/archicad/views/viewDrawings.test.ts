import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import type { ViewDrawing } from '../../../../shared/cad/plan';
import { fakeDolva } from '../../../dev/fakeDolva';
import { planOf } from '../../../plans/testing/planOf';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { followViewDrawings } from './viewDrawings';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each(['Section', 'Worksheet'] as const)(
  'a view that changes during every read is read again after growing pauses: %s',
  async (dbKind) => {
    const store = createArchicadEditorStore('/house.pln');
    const state = () => store.getState();
    const readArchicadView = vi.fn(async () => {
      await new Promise((done) => setTimeout(done, 100));
      state().staleDatabases();
      return { ok: true as const, view: {} as ViewDrawing, cached: false };
    });
    globalThis.dolva = fakeDolva({ models: { readArchicadView } }).api;
    state().setPlan(planOf([]), null);
    state().setLive({ state: 'live' } as ArchicadLiveState);
    const { end } = followViewDrawings(store);
    state().openView({ id: 'view', kind: 'database', title: '', databaseId: 'view', dbKind });
    await vi.advanceTimersByTimeAsync(10_000);
    end();
    const reads = readArchicadView.mock.calls.length;
    expect(reads).toBeGreaterThan(1);
    expect(reads).toBeLessThan(5);
  },
);
