import { beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import type { PlanPointer } from '../../../plans/planTypes';
import { at } from '../../../plans/testing/house';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { DrawingToolSession } from '../../../plans/tools/DrawingToolSession';
import type { ArchicadEditorState, ArchicadEditorStore, ArchicadEdits } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { dragTool } from './drag';
import { createToolSession, endUnfitTools } from './toolSession';

let store: ArchicadEditorStore;
let tools: DrawingToolSession<ArchicadEditorState>;
const runEdit = vi.fn<ArchicadEdits['runEdit']>(async () => null);

const pointer = (x: number, y: number, shift = false): PlanPointer => ({
  ...{ plan: at(x, y), screen: at(20 * x, -20 * y), button: 0, buttons: 1 },
  ...{ shift, ctrl: false, alt: false, hit: null },
});
const state = () => store.getState();

beforeEach(() => {
  runEdit.mockClear();
  store = createArchicadEditorStore('/house.pln');
  state().setPlan(planOf([planElement('Wall', 'a')]), null);
  state().setLive({ state: 'live', tracking: true } as ArchicadLiveState);
  state().setSelected(['a']);
  tools = createToolSession(store, { runEdit } as unknown as ArchicadEdits);
  endUnfitTools(store, tools);
});

test('what is dragged follows the pointer and is moved once, where it is let go', () => {
  tools.start(dragTool(pointer(1, 1)));
  tools.handlers.move(pointer(2, 1.5));
  expect(state()).toMatchObject({ modifyTool: 'drag', moved: { ids: ['a'], by: [1, 0.5] } });
  tools.handlers.move(pointer(3, 1.5, true));
  expect(state().moved).toMatchObject({ by: [2, 0] });
  tools.handlers.down(pointer(3, 1.5, true));
  tools.handlers.up(pointer(3, 1.5));
  expect(runEdit.mock.calls).toEqual([[{ type: 'move', by: [2, 0, 0] }, ['a']]]);
  expect(state()).toMatchObject({ modifyTool: null, moved: null });
});

test.each([
  ['is given up', () => tools.escape()],
  ['loses its plan', () => state().activateView('3d')],
  ['can no longer be sent', () => state().setLive({ state: 'offline' } as ArchicadLiveState)],
])('a drag that %s leaves everything in its place', (_what, end) => {
  tools.start(dragTool(pointer(1, 1)));
  tools.handlers.move(pointer(2, 1));
  end();
  expect(state()).toMatchObject({ modifyTool: null, moved: null, toolUi: null });
  expect(runEdit).not.toHaveBeenCalled();
});
