import { expect, test } from 'vitest';
import { spyOnToasts } from '../../../../dev/spyOnToasts';
import type { PlacementValues } from '../placement/defaults';
import { ToolHand } from '../testing/ToolHand';
import { detailLineTool } from './detailLine';

const sent = (hand: ToolHand) => hand.created.map(({ ops }) => ops[0]);

/** Starts the tool and waits until the line styles have been read. */
async function take(values: PlacementValues = {}): Promise<ToolHand> {
  const hand = new ToolHand();
  hand.take(detailLineTool, values);
  await new Promise((done) => setTimeout(done));
  return hand;
}

test('lines form a chain, also with typed lengths, until it is closed', async () => {
  const hand = await take({ lineStyle: 'Wide Lines' });
  hand.click([0, 0], [2, 0]);
  hand.key('1', '0', '0', '0', 'Enter');
  hand.click([3, 4], [0, 0]);
  expect(sent(hand).map((op) => op?.data.line)).toEqual([
    { a: [0, 0], b: [2, 0] },
    { a: [2, 0], b: [3, 0] },
    { a: [3, 0], b: [3, 4] },
    { a: [3, 4], b: [0, 0] },
  ]);
  expect(hand.created[0]).toMatchObject({ label: 'Create Detail Line', viewId: 20, annotation: true });
  expect(sent(hand)[0]).toMatchObject({
    kind: 'DetailLine',
    count: 1,
    data: { view: { id: 20 }, line_style: { name: 'Wide Lines' } },
    expected: { category: { builtin: 'OST_Lines' }, owner_view: 20 },
  });
  expect(hand.hint).toBe('Click to enter the line start point. Line style: Wide Lines.');
});

test('a rectangle is a single operation with its corners in drawing order', async () => {
  const hand = await take();
  hand.tools.command('place.rectangle');
  hand.click([0, 3], [4, 3.001], [4, 0]);
  expect(hand.created).toHaveLength(1);
  expect(hand.created[0]?.label).toBe('Create 4 Detail Lines');
  const points = [
    [0, 3],
    [4, 3],
    [4, 0],
    [0, 0],
  ];
  expect(sent(hand)[0]).toMatchObject({ count: 4, data: { points, closed: true } });
});

test('lines use the thin style in any language of Revit, even if drawn before the styles are known', async () => {
  const hand = new ToolHand();
  hand.items = ['Breite Linien', 'Dünne Linien', 'Dünne Linien - Rot'].map((name, id) => ({ id, name }));
  hand.take(detailLineTool);
  hand.click([0, 0], [2, 0]);
  expect(hand.created).toEqual([]);
  await expect.poll(() => hand.created.length).toBe(1);
  hand.click([2, 2]);
  expect(hand.placed.map((data) => data.line_style)).toEqual([
    { name: 'Dünne Linien' },
    { name: 'Dünne Linien' },
  ]);
});

test("a story without a Revit view can't be annotated", () => {
  const toasts = spyOnToasts();
  const stories = [{ index: 0, name: 'Ground', level: 0, height: 3, revitId: 10, revitViewId: null }];
  const hand = new ToolHand([], { stories });
  hand.tools.start(detailLineTool);
  expect(toasts.texts).toEqual([
    'Detail Line: this tab shows no Revit plan view to annotate. Open a floor plan from the Project Browser.',
  ]);
});
