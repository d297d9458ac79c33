import { expect, test } from 'vitest';
import type { RevitPlacementRow, RevitPlacementState, RevitTypeRecord } from '../editorTypes';
import { doorTool, windowTool } from '../tools/doorWindow';
import { runTools } from '../tools/mep/run';
import { wallTool } from '../tools/wall';
import { shownPlacementValue, typedPlacementValue, withType } from './placementValues';

const CONTEXT = { levels: [], systems: [], level: null, view: null, phase: '' };
const placement = (tool: string, values: RevitPlacementState['values']): RevitPlacementState => ({
  tool,
  categories: [],
  type: null,
  values,
});

test.for([
  ['mm', '12.7', 0.013, '13 mm'],
  ['mm', '2,75', undefined, ''],
  ['mm', '2,400', 2.4, '2400 mm'],
  ['mm', 'abc', undefined, ''],
  ['deg', '12.345°', 12.345, '12.35°'],
  ['text', ' A ', 'A', 'A'],
  ['yesno', '0', false, 'false'],
  ['select', 'Unconnected', -1, 'Unconnected'],
] as const)('as %s "%s" becomes %s and reads "%s"', ([kind, typed, value, display]) => {
  const choice = { id: -1, name: 'Unconnected' };
  const row: RevitPlacementRow = { key: 'offset', name: 'Some', kind, options: () => [choice] };
  expect(typedPlacementValue(kind, typed, choice)).toBe(value);
  const shown = shownPlacementValue(row, placement('wall', { offset: value ?? null }), CONTEXT);
  expect(shown.display).toBe(display);
});

const OLD = { INSTANCE_SILL_HEIGHT_PARAM: 0.5, RBS_CURVE_WIDTH_PARAM: 0.5 };

test.for([
  [windowTool, { sill_m: 0.9 }, { ...OLD, INSTANCE_SILL_HEIGHT_PARAM: 0.9 }],
  [doorTool, { sill_m: 0 }, { ...OLD, INSTANCE_SILL_HEIGHT_PARAM: 0 }],
  [runTools.duct, { width_m: 0, diameter_m: 0.2 }, { ...OLD, RBS_CURVE_DIAMETER_PARAM: 0.2 }],
  [runTools.duct, null, OLD],
  [wallTool, { width_m: 0.3 }, OLD],
] as const)('a new type for the $0.label tool with %o sets the sizes that it has', ([tool, dims, values]) => {
  const type: RevitTypeRecord = { id: 4, name: 'New', family: null, category: null, dims };
  expect(withType(placement(tool.tool, OLD), type, tool.settings?.sizes)).toMatchObject({
    type: { id: 4 },
    values,
  });
});
