import { beforeEach, expect, test } from 'vitest';
import { at } from '../../../plans/testing/house';
import { planDoor, planElement, planWall } from '../../../plans/testing/planOf';
import { dragTool } from './drag';
import { ToolHand } from './testing/ToolHand';

const WALL = planWall('wall', at(0, 0), at(8, 0));
const door = (guid: string, centerOffset: number) => planDoor(guid, 'wall', centerOffset);

let hand: ToolHand;
const state = () => hand.store.getState();

beforeEach(() => {
  hand = new ToolHand([planElement('Line', 'line'), WALL, door('D', 2), door('E', 5)]);
  state().setSelected(['line']);
});

test('dragged elements follow the pointer, and one edit is sent at the end', () => {
  hand.tools.start(dragTool(hand.pointer(1, 1)));
  hand.move(2, 1.5);
  expect(state()).toMatchObject({ modifyTool: 'drag', moved: { ids: ['line'], by: [1, 0.5] } });
  hand.move(3, 1.5, { shift: true });
  expect(state().moved).toMatchObject({ by: [2, 0] });
  // The canvas reports the press only when the drag has ended.
  hand.tools.handlers.down(hand.pointer(3, 1.5, { shift: true }));
  hand.release(3, 1.5);
  expect(hand.edited).toEqual([{ spec: { op: 'ac.move', by: [2, 0, 0] }, ids: ['line'] }]);
  expect(state()).toMatchObject({ modifyTool: null, moved: null });
});

test.each([
  ['is cancelled', () => hand.tools.escape()],
  ['loses its plan', () => state().activateView('3d')],
  ['loses the connection to Archicad', () => hand.setLive({ state: 'offline' })],
  ['loses its selection', () => state().setSelected(['wall'])],
])('a drag that %s changes nothing', (_what, end) => {
  hand.tools.start(dragTool(hand.pointer(1, 1)));
  hand.move(2, 1);
  end();
  expect(state()).toMatchObject({ modifyTool: null, moved: null, toolUi: null });
  expect(hand.edited).toEqual([]);
});

test('a door slides along its wall, stops at the end of the wall and cannot overlap another door', () => {
  state().setSelected(['E']);
  hand.tools.start(dragTool());
  hand.click([0, 0]);
  hand.move(9, 3);
  expect([...(state().moved as { offsets: ReadonlyMap<string, unknown> }).offsets]).toEqual([
    ['E', [2.5, 0]],
  ]);
  hand.click([-3, 0]);
  expect(state().toolUi?.warning).toBe('Another door or window is in the way');
  expect(hand.edited).toEqual([]);
  hand.key('5', '0', '0', 'Enter');
  expect(hand.edited).toMatchObject([{ spec: { by: [-0.5, expect.closeTo(0), 0] }, ids: ['E'] }]);
});

test('copies leave the selection unchanged, and several copies are made until a click repeats the last position', async () => {
  hand.tools.start(dragTool(undefined, 'copy'));
  hand.click([0, 0], [1, 0]);
  expect(hand.edited.splice(0)).toMatchObject([{ spec: { by: [1, 0, 0], copy: true } }]);

  hand.tools.start(dragTool());
  hand.click([0, 0]);
  for (const [x, y] of [
    [1, 0],
    [2, 0],
    [2, 0],
  ] as const) {
    hand.press(x, y, { alt: true, ctrl: true });
    hand.release(x, y);
    expect(state().moved).toBeNull();
  }
  expect(state()).toMatchObject({ modifyTool: null });
  await new Promise((done) => setTimeout(done));
  expect(hand.edited.map(({ spec }) => spec)).toMatchObject([
    { by: [1, 0, 0], copy: true, keepSelection: true },
    { by: [2, 0, 0], copy: true, keepSelection: true },
  ]);
});
