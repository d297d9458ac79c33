import { expect, test } from 'vitest';
import { at } from '../../../../plans/testing/house';
import { planElement, planWall } from '../../../../plans/testing/planOf';
import { shellTool } from '../segments/shell';
import { ToolHand } from '../testing/ToolHand';
import { openingTool, skylightTool } from './hosted';

test('an opening is placed on the axis of a wall, and a skylight only in a roof', () => {
  const outline = [at(0, 5), at(9, 5), at(9, 9), at(0, 9)];
  const roof = { outline, holes: [], level: 3, thickness: 0.2 };
  const hand = new ToolHand([planWall('W', at(0, 0), at(8, 0)), planElement('Roof', 'R', { roof })]);
  hand.take(openingTool);
  hand.click([3, 0.2]);
  expect(hand.lastMade).toEqual({ parentElementId: { guid: 'W' }, point: { x: 3, y: 0, z: 0.9 } });
  hand.take(skylightTool);
  hand.click([3, 0.2]);
  expect(hand.store.getState().toolUi?.warning).toBe('Not on a roof');
  hand.click([3, 6]);
  expect(hand.created).toHaveLength(2);
  expect(hand.created[1]).toMatchObject({ kind: 'Skylight', hostIds: ['R'] });
});

test('the rise of a shell is limited to a half circle', () => {
  const hand = new ToolHand();
  hand.take(shellTool, 'extruded', { span: 6, rise: 5 });
  hand.click([0, 0], [5, 0]);
  expect(hand.lastMade).toMatchObject({
    shapeDirection: at(0, 1),
    extrusionVector: { x: 5, y: 0, z: 0 },
    profile: { coordinates: [at(3, 0), at(-3, 0)], arcs: [{ arcAngle: expect.closeTo(Math.PI, 5) }] },
  });
});
