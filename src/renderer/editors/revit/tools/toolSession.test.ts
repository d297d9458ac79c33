import { beforeEach, expect, test } from 'vitest';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import { planElement } from '../../../plans/testing/planOf';
import type { RevitToolSpec, RevitViewRecord } from '../editorTypes';
import { activeRevitView } from '../store/readers';
import { ToolHand } from './testing/ToolHand';
import { wallTool } from './wall';

let hand: ToolHand;
let toasts: ShownToasts;
const state = () => hand.store.getState();
const view = (id: number, type: string, level_id: number): RevitViewRecord => ({
  id,
  name: `View ${id}`,
  type,
  level_id,
  is_template: false,
});

const ceilingTool: RevitToolSpec = { ...wallTool, tool: 'ceiling', label: 'Ceiling', views: ['ceiling'] };
const tagTool: RevitToolSpec = { ...wallTool, tool: 'tag', label: 'Tag', annotates: true };

beforeEach(() => {
  toasts = spyOnToasts();
  hand = new ToolHand([planElement('Wall', '1000')]);
});

test('a ceiling tool offers to open the ceiling plan of the level', () => {
  hand.store.getState().setCatalog({ views: [view(30, 'FloorPlan', 10), view(31, 'CeilingPlan', 10)] });
  hand.tools.start(ceilingTool);
  expect(toasts.texts).toEqual(['Ceiling works in a reflected ceiling plan.']);
  expect(state().tool).toBeNull();
  toasts.press('Open Level 1 ceiling plan');
  expect(state().activeViewId).toBe('planview:31');
  hand.tools.start(ceilingTool);
  expect(state().tool).toBe('ceiling');
});

test("plan tools don't start in 3D, and annotation tools don't start without a Revit view", () => {
  state().openView({ id: '3d', kind: '3d', story: null, title: '{3D}' });
  hand.tools.start(wallTool);
  hand = new ToolHand([], {
    stories: [{ index: 0, name: 'Level 1', level: 0, height: 3, revitId: 10, revitViewId: null }],
  });
  hand.store.getState().setCatalog({ views: [view(30, 'FloorPlan', 10)] });
  hand.tools.start(tagTool);
  expect(toasts.texts).toEqual([
    'Wall works in a plan view: switch to a floor plan first.',
    'Tag: this tab shows no Revit plan view to annotate. Open a floor plan from the Project Browser.',
  ]);
});

test("Escape selects the placed elements that exist by now, and switching tools doesn't", async () => {
  hand.take(wallTool, { chain: false });
  hand.click([0, 0], [4, 0], [0, 1], [4, 1]);
  await expect.poll(() => state().lastPlaced).toEqual(['1000', '1001']);
  hand.tools.escape();
  expect(state().selected).toEqual(['1000']);
  hand.take(wallTool, { chain: false });
  hand.click([0, 0], [4, 0]);
  // Revit responds only after the next tool has started.
  hand.take(wallTool);
  await Promise.resolve();
  expect(state().lastPlaced).toEqual([]);
});

test('tools snap to nothing that the view hides', () => {
  const line = (y: number) => ({ line: { begin: { x: 0, y }, end: { x: 4, y }, pen: 1 } });
  hand = new ToolHand([
    planElement('Line', 'A', line(0)),
    planElement('Line', 'B', { ...line(5), hiddenInView: true }),
  ]);
  hand.snaps = true;
  const snapAt = (x: number, y: number) => {
    hand.take(wallTool);
    hand.press(x, y);
    return hand.tools.lastSnap()?.label;
  };
  expect(snapAt(0.02, 0.01)).toBe('Endpoint');
  expect(snapAt(2.5, 5.01)).toBeNull();
  state().hideInView(activeRevitView(state())?.id ?? '', ['A']);
  expect(snapAt(0.02, 0.01)).toBeNull();
});
