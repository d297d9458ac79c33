import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { at } from '../../../../plans/testing/house';
import { planDoor, planWall } from '../../../../plans/testing/planOf';
import { ToolHand } from '../testing/ToolHand';
import { doorTool, windowTool } from './doorWindow';

const wall = (guid: string, length: number, y: number) => planWall(guid, at(0, y), at(length, y));

const WALLS = [wall('long', 8, 0), wall('short', 0.5, 5)];

test('the second click sets the opening direction of a door, and Tab flips its reveal', () => {
  const hand = new ToolHand(WALLS);
  hand.take(doorTool);
  // The click is slightly off the wall, and too close to its end for the door to fit there.
  hand.click([0.2, 0.2]);
  expect(hand.hint).toMatch(/^Click to choose Door Opening Direction/);
  hand.key('Tab');
  hand.click([2, 1]);
  expect(hand.created[0]).toMatchObject({
    kind: 'Door',
    label: 'Place a door',
    hostIds: ['long'],
    items: [
      { ownerWallId: { guid: 'long' }, centerOffset: 0.45, oSide: true, reflected: false, refSide: false },
    ],
  });
  hand.click([4.05, 0], [3, -1]);
  const second = { centerOffset: 4, oSide: false, reflected: false, refSide: false };
  expect(hand.created[1]?.items).toMatchObject([second]);
});

test('a click on a curved wall says that doors need a straight one', () => {
  const message = vi.spyOn(toast, 'message');
  const hand = new ToolHand([...WALLS, planWall('curved', at(0, 9), at(4, 9), { arc: true })]);
  hand.take(doorTool);
  hand.press(2, 9.5, { hit: 'curved' });
  expect(message).toHaveBeenCalledWith('A door can only be placed in a straight wall', expect.anything());
});

test('a window cannot be placed in a wall that is too short, or over another opening', () => {
  const door = planDoor('D', 'long', 2.5);
  const hand = new ToolHand([...WALLS, door]);
  hand.take(windowTool);
  hand.click([0.25, 5]);
  expect(hand.store.getState().toolUi?.warning).toBe('The opening is wider than the wall is long');
  hand.click([3.2, 0]);
  expect(hand.store.getState().toolUi).toMatchObject({
    phase: 'place',
    warning: 'Another door or window is in the way',
  });
});

test('an older plugin applies the favorite after the door is created, and receives no library part', () => {
  const hand = new ToolHand(WALLS);
  hand.setLive({ addon: { kind: 'tapir', version: '1.7.4', ok: false } });
  hand.take(doorTool, 'place', { favoriteName: 'Oak', libraryPartName: 'Door 27' });
  hand.click([2, 0], [2, 1]);
  const [item] = hand.created[0]?.items ?? [];
  expect(item).toMatchObject({ post: { favorite: 'Oak' } });
  expect(item).not.toHaveProperty('libraryPartName');
});
