import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../../dev/spyOnToasts';
import type {
  RevitPlacementState,
  RevitToolSettings,
  RevitToolSpec,
  RevitTypeRecord,
  RevitTypeSizes,
  RevitTypeSource,
} from '../../editorTypes';
import { revitPlaceableType } from '../../store/placeableType';
import { ToolHand } from '../testing/ToolHand';
import { wallTool } from '../wall';
import { PLACEMENT_VALUES, type PlacementValues } from './defaults';
import { PLACEMENT_ROWS } from './rows';
import { revitPickType, startRevitPlacement } from './startRevitPlacement';

let hand: ToolHand;
const state = () => hand.store.getState();
const values = () => state().placement?.values;

/** Creates a tool that only loads its settings and places nothing. */
const toolOf = (
  tool: keyof typeof PLACEMENT_VALUES,
  categories: readonly RevitTypeSource[],
): RevitToolSpec => ({
  ...wallTool,
  tool,
  settings: { values: PLACEMENT_VALUES[tool] },
  categories,
  Dialog: undefined,
  create: (context, spec) => ({
    ...wallTool.create(context, spec),
    start() {
      startRevitPlacement(context, spec);
      return undefined;
    },
  }),
});
const typeOf = (id: number, dims: RevitTypeSizes = {}, more: Partial<RevitTypeRecord> = {}) => ({
  id,
  name: `Type ${id}`,
  family: 'Duct',
  dims,
  ...more,
  category: { builtin: 'OST_DuctCurves', name: 'Ducts' },
});

const ductTool = toolOf('duct', ['OST_DuctCurves']);

beforeEach(() => {
  hand = new ToolHand();
});

test('the first duct has the size of its type, and later ones that of the previous duct', async () => {
  hand.types = [typeOf(5, { width_m: 0.5, height_m: 0.25 })];
  hand.take(ductTool, { RBS_CURVE_HEIGHT_PARAM: 0.2 });
  await expect.poll(() => state().placement?.type?.id).toBe(5);
  // The height was typed before the types were loaded, so it is kept.
  expect(values()).toMatchObject({ RBS_CURVE_WIDTH_PARAM: 0.5, RBS_CURVE_HEIGHT_PARAM: 0.2 });
  hand.take(ductTool, { RBS_CURVE_WIDTH_PARAM: 0.7 });
  hand.types = [typeOf(6, { width_m: 1 })];
  hand.take(ductTool);
  await expect.poll(() => state().placement?.type?.id).toBe(6);
  expect(values()?.RBS_CURVE_WIDTH_PARAM).toBe(0.7);
});

test('a tool started with only a type takes its sizes from that type', async () => {
  hand.types = [typeOf(5, { width_m: 0.5 })];
  const type = revitPlaceableType(typeOf(5));
  state().setPlacement({ tool: 'duct', categories: [], type, values: {} });
  hand.tools.start(ductTool);
  await expect.poll(() => values()?.RBS_CURVE_WIDTH_PARAM).toBe(0.5);
});

test('the upper level is proposed for each level, unless the user has chosen one', () => {
  const levels = [10, 11, 12, 13].map((id, at) => ({ id, name: `L${at}`, elevation_m: at * 3 }));
  hand.store.getState().setCatalog({ levels });
  const columnTool = toolOf('component', []);
  const topOn = (story: number) => {
    state().openView({ id: `plan:${story}`, kind: 'plan', story, title: `Level ${story + 1}` });
    hand.tools.start(columnTool);
    return values()?.colTop;
  };
  expect([0, 1, 0].map(topOn)).toEqual([11, 12, 11]);
  hand.take(columnTool, { colTop: 13 });
  expect([0, 1, 0].map(topOn)).toEqual([13, 13, 13]);
});

test('types that arrive after the tool has ended are ignored', async () => {
  hand.types = [typeOf(5)];
  hand.tools.start(ductTool);
  hand.tools.start(toolOf('grid', []));
  await Promise.resolve();
  await Promise.resolve();
  expect(state().placement).toMatchObject({ tool: 'grid', type: null });
});

test('the types are requested again when the tool is restarted after a failure', async () => {
  const toasts = spyOnToasts();
  hand.listsTypes = false;
  hand.tools.start(wallTool);
  expect(state().placement?.typeList).toBe('reading');
  await expect.poll(() => state().placement?.typeList).toBe('failed');
  expect(toasts.texts).toEqual(['Wall: Revit did not list its types. Start the tool again to read them.']);
  hand.listsTypes = true;
  hand.types = [{ ...typeOf(5), category: { builtin: 'OST_Walls', name: 'Walls' } }];
  hand.tools.start(wallTool);
  await expect.poll(() => state().placement?.type?.id).toBe(5);
  expect(state().placement?.typeList).toBeUndefined();
});

test.each([
  [[0, 3, 3.3], 7.3],
  [[0, 3, 5.8], 8.6],
])('above levels at %j, the next one is at %d', (elevations, next) => {
  const levels = elevations.map((elevation_m, id) => ({ id, name: `L${id}`, elevation_m }));
  hand.store.getState().setCatalog({ levels });
  hand.tools.start(toolOf('level', []));
  expect(values()).toMatchObject({ LEVEL_ELEV: next, DATUM_TEXT: 'L3' });
});

test("the type is the last one used, that of the selection, Revit's default or the most common one", () => {
  const [face, first, usual] = ['FaceBased', null, null].map((placement, at) => ({
    id: at + 1,
    name: '',
    family: null,
    category: null,
    categoryName: null,
    dims: null,
    shape: null,
    placement,
    isDefault: at === 0,
  }));
  if (!face || !first || !usual) throw new Error('There are three');
  const types = [face, first, usual];
  const elements = [3, 3, 2].map((typeId, at) => ({
    guid: String(at),
    type: 'Wall',
    id: '',
    story: 0,
    layer: 1,
    drawIndex: 0,
    typeId,
  }));
  const hints = { plan: { elements }, selectionTypes: [], previousId: undefined, categories: [] };
  expect(revitPickType(types, hints)).toBe(usual);
  expect(revitPickType(types, { ...hints, selectionTypes: [9, 2] })).toBe(first);
  expect(revitPickType(types, { ...hints, selectionTypes: [2], previousId: face.id })).toBe(face);
  expect(revitPickType([face], hints)).toBe(face);
  expect(revitPickType([], hints)).toBeNull();
});

const ROWS: Readonly<Record<string, RevitToolSettings['rows']>> = PLACEMENT_ROWS;

const placementOf = (
  tool: string,
  set: PlacementValues,
  categories: readonly RevitTypeSource[] = [],
): RevitPlacementState => ({ tool, categories, type: null, values: set });

test.each([
  [placementOf('wall', { WALL_HEIGHT_TYPE: -1 }), ['Unconnected Height'], ['Top Offset']],
  [placementOf('wall', { WALL_HEIGHT_TYPE: 11 }), ['Top Offset'], ['Unconnected Height']],
  [placementOf('component', {}, ['OST_Furniture']), ['Elevation from Level'], ['Base Offset', 'Top Level']],
  [
    placementOf('component', { colTop: -1 }, ['OST_StructuralColumns']),
    ['Base Offset', 'Top Level', 'Unconnected Height'],
    ['Elevation from Level', 'Top Offset'],
  ],
  [placementOf('keynote', { source: 'element' }), ['Key Source'], ['Key Value']],
])('the properties of %j include %j but not %j', (placement, expected, missing) => {
  const rows = (ROWS[placement.tool] ?? []).flatMap((group) => group.rows);
  const names = rows.filter(({ when }) => when?.(placement) ?? true).map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(expected));
  expect(names.filter((name) => missing.includes(name))).toEqual([]);
});

test('a wall can end at the levels above its own, and a pipe shows its slope', () => {
  const levels = [0, 3, 6].map((elevation, id) => ({ id, name: `L${id}`, elevation }));
  const context = { levels, systems: [], view: null, phase: '', level: levels[1] ?? null };
  const rowOf = (tool: string, key: string) =>
    ROWS[tool]?.flatMap(({ rows }) => rows).find((row) => row.key === key);
  const top = rowOf('wall', 'WALL_HEIGHT_TYPE');
  expect(top?.options?.(context).map(({ name }) => name)).toEqual(['Unconnected', 'Up to level: L2']);
  expect(top?.options?.({ ...context, level: null })).toHaveLength(4);
  const slope = rowOf('pipe', 'RBS_PIPE_SLOPE')?.display;
  expect(slope?.(placementOf('pipe', { slopeMode: 'down', slopePct: 2 }), context)).toBe('-2.00%');
  expect(slope?.(placementOf('pipe', { slopeMode: 'off', slopePct: 2 }), context)).toBe('0.00%');
});
