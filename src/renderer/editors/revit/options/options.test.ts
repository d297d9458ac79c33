import { expect, test, vi } from 'vitest';
import type { RevitPlaceableType, RevitToolSettings } from '../editorTypes';
import type { PlacementValues } from '../tools/placement/defaults';
import { ANNOTATION_OPTIONS } from './annotationOptions';
import { BUILDING_OPTIONS } from './buildingOptions';
import { shownNumber, typedNumber } from './fields';
import { RUN_OPTIONS } from './runOptions';
import type { OptionContext } from './toolOption';

const OPTIONS: Readonly<Record<string, RevitToolSettings['options']>> = {
  ...BUILDING_OPTIONS,
  ...RUN_OPTIONS,
  ...ANNOTATION_OPTIONS,
};

/** Returns the options of a tool with these values, and records which values they set. */
function bar(tool: string, values: PlacementValues = {}, more: Partial<OptionContext> = {}) {
  const set = vi.fn();
  const options =
    OPTIONS[tool]?.({
      placement: { tool, categories: [], type: null, values },
      sketch: null,
      levels: [],
      levelsAbove: [{ id: 11, name: 'Level 2' }],
      lists: {},
      story: { name: 'Level 1', levelId: 10 },
      view: { name: 'Level 1', scale: 50, sheet: null },
      set,
      setSlope: vi.fn(),
      command: vi.fn(),
      ...more,
    }) ?? [];
  const find = (name: string) => {
    const found = options.find((option) => 'label' in option && (option.label || option.title) === name);
    if (!found) throw new Error(`There is no option ${name}`);
    return found;
  };
  return {
    set,
    names: options.map((option) => ('label' in option ? option.label || option.title : '')),
    /** Types a number into an option, or selects one of its choices. */
    give(name: string, value: string) {
      const option = find(name);
      if (option.kind === 'choice') option.onChoice?.(value);
      else if ('onCommit' in option && typeof option.value === 'number') {
        (option.onCommit as (value: number) => void)(Number(value));
      }
    },
    choices(name: string) {
      const option = find(name);
      return option.kind === 'choice' ? option.choices.map((choice) => choice.name) : [];
    },
  };
}

test.each<['mm' | 'deg' | 'plain', string, shown: number, number | null]>([
  ['mm', '2,5', 3, null],
  ['mm', '3500 mm', 3, 3.5],
  ['mm', '3000', 3, null],
  ['mm', '3,000', 2.6, 3],
  ['mm', '', 3, null],
  ['mm', '3 000', 3, null],
  ['deg', '45°', 30, 45],
  ['deg', '12,5', 30, 12.5],
  ['plain', 'abc', 6, null],
])('%s: "%s" typed over %d is %s', (kind, typed, held, value) => {
  expect(typedNumber(kind, typed, shownNumber(kind, held))).toBe(value);
});

test('the height of a wall is an upper level or a number', () => {
  const free = bar('wall', { WALL_USER_HEIGHT_PARAM: 2.6 });
  expect(free.names).toContain('Unconnected height (mm)');
  expect(free.choices('Top constraint')).toEqual(['Unconnected', 'Level 2']);
  free.give('Top constraint', '11');
  expect(free.set).toHaveBeenCalledWith('WALL_HEIGHT_TYPE', 11);
  expect(bar('wall', { WALL_HEIGHT_TYPE: 11 }).names).toContain('Top Offset');
  expect(bar('wall', {}, { levelsAbove: [] }).choices('Top constraint')).toEqual(['Unconnected']);
  expect(bar('stair', {}, { levelsAbove: [] }).choices('Top Level:')).toEqual(['None above']);
});

test('the options depend on the type and on other settings', () => {
  const round = { id: 1, shape: 'round' } as RevitPlaceableType;
  const placement = { tool: 'duct', categories: [], type: round, values: {} };
  expect(bar('duct').names).toContain('Width:');
  expect(bar('duct', {}, { placement }).names).toContain('Diameter:');
  expect(bar('pipe', { slopeMode: 'up' }).names).toContain('Slope up (%):');
  expect(bar('pipe', { justOpen: true }).names).toContain('Justification:');
  expect(bar('keynote', { source: 'user' }).names).toContain('Key:');
  const column = { tool: 'component', categories: ['OST_Columns'] as const, type: null, values: {} };
  expect(bar('component', {}, { placement: column }).names).toContain('Top level of the column');
});

test.each([
  [{}, 'Reading from Revit…'],
  [{ systems: null }, 'Revit did not list them'],
  [{ systems: [] }, 'None in this document'],
  [{ systems: [{ id: 5, name: 'Supply Air' }] }, 'Supply Air'],
])('with the systems %j, the options of a duct offer "%s"', (lists, shown) => {
  expect(bar('duct', {}, { lists }).choices('System Type:')).toEqual([shown]);
});

test("numbers that a tool can't use are corrected", () => {
  const sketch = { mode: 'polygon', segments: [], selected: null } as unknown as OptionContext['sketch'];
  const floor = bar('floor', {}, { sketch });
  for (const sides of ['2', '7.6']) floor.give('Sides:', sides);
  expect(floor.set.mock.calls).toEqual([
    ['sides', 3],
    ['sides', 8],
  ]);
  const pipe = bar('pipe', { slopeMode: 'down' });
  pipe.give('Slope down (%):', '-1');
  expect(pipe.set).toHaveBeenCalledWith('slopePct', 0);
});

test('a revision cloud belongs to the latest revision unless another one is chosen', () => {
  const cloud = bar('cloud', {}, { lists: { revisions: [{ id: 5, name: 'Seq. 1' }] } });
  expect(cloud.choices('Revision:')).toEqual(['The latest revision', 'Seq. 1']);
  for (const id of ['5', '-1']) cloud.give('Revision:', id);
  expect(cloud.set.mock.calls).toEqual([
    ['revision', 5],
    ['revisionName', 'Seq. 1'],
    ['revision', null],
    ['revisionName', ''],
  ]);
});
