import { beforeEach, expect, test } from 'vitest';
import type { RevitElementDetails, RevitParameter } from '../../../../shared/cad/revit/operations';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { RevitDocStore, RevitKnownDetails, RevitViewRecord } from '../editorTypes';
import { createRevitDocStore } from '../store/createRevitDocStore';
import { activeRevitView } from '../store/readers';
import type { RevitParamRow } from './params/paramRows';
import { editOfRow, elementsWith } from './rowEdits';
import { shownSelection } from './shownSelection';
import { describeView, revitRecordOfView, revitViewRows } from './viewRows';

const WALL = { category: 'Walls', family: 'Basic Wall', typeName: 'Brick', typeId: 5 };
const PLAN = planOf(
  [
    planElement('Wall', '1', WALL),
    planElement('Wall', '2', WALL),
    planElement('Door', '3', { category: 'Doors', family: 'Single', typeName: '900', typeId: 6 }),
  ],
  { app: 'revit', stories: [{ index: 0, name: 'Level 1', level: 0, height: 3, revitId: 100 }] },
);
const view = (id: number, type: string, more: Partial<RevitViewRecord> = {}): RevitViewRecord => ({
  id,
  type,
  name: `${type} ${id}`,
  level_id: null,
  is_template: false,
  ...more,
});

let store: RevitDocStore;
beforeEach(() => {
  store = createRevitDocStore('/house.rvt');
  store.getState().setPlan(PLAN, null);
  store.getState().setCatalog({
    categories: [
      { builtin: 'OST_Walls', name: 'Walls' },
      { builtin: 'OST_Doors', name: 'Doors' },
    ],
    views: [
      view(20, 'ThreeD', { is_template: true }),
      view(21, 'ThreeD', { name: '{3D}', scale: null }),
      view(22, 'FloorPlan', {
        level_id: 100,
        scale: 50,
        placed_on: { sheet_number: 'A101', sheet_name: null },
      }),
    ],
  });
});

test.for([
  [['1', '2'], 'OST_Walls', 'Basic Wall', 'Brick', 5, 'Walls (2)'],
  [['1', '3'], null, '<Multiple Types>', '2 types', null, 'Common (2)'],
  [['9'], null, '', '', null, 'Common (1)'],
  [[], null, 'Floor Plan', 'FloorPlan 22', null, 'Views (1)'],
] as const)(
  'with %s selected, the palette shows %s, %s, %s',
  ([selected, category, family, type, typeId, text]) => {
    store.getState().setSelected(selected);
    const shown = shownSelection(store.getState());
    expect(shown).toMatchObject({ category, family, type, typeId, scope: { text } });
  },
);

test('the type returned by Revit is preferred to the one in the plan', () => {
  const details = { id: 1, type: { id: 8, name: 'Block' }, pinned: true } as RevitElementDetails;
  store.getState().setSelected(['1']);
  store.getState().setDetails(new Map([['1', details]]));
  expect(shownSelection(store.getState())).toMatchObject({
    type: 'Block',
    typeId: 8,
    scope: { pinned: true },
  });
});

test('an element that no floor plan shows has its type from Revit', () => {
  const category = { builtin: 'OST_Ceilings', name: 'Ceilings' };
  const details = { family: 'Compound Ceiling', type: { id: 8, name: 'Plasterboard' }, category };
  store.getState().setSelected(['9']);
  store.getState().setDetails(new Map([['9', details as RevitElementDetails]]));
  expect(shownSelection(store.getState())).toMatchObject({
    family: 'Compound Ceiling',
    type: 'Plasterboard',
    scope: { text: 'Ceilings (1)' },
  });
});

test('without a selection, the properties of the active view are shown', () => {
  const values = () => {
    const state = store.getState();
    const open = activeRevitView(state);
    const groups = revitViewRows(revitRecordOfView(state, open), describeView(state, open));
    return Object.fromEntries(groups.flatMap(({ rows }) => rows.map(({ key, value }) => [key, value])));
  };
  expect(values()).toMatchObject({
    scale: '1 : 50',
    scaleValue: '50',
    sheetNumber: 'A101',
    sheetName: '',
    level: 'Level 1',
    detail: 'Medium',
  });
  store.getState().activateView('3d');
  const of3d = values();
  expect(of3d).toMatchObject({ name: '{3D}', scale: 'Custom', scaleValue: '100', detail: 'Fine' });
  expect(of3d).not.toHaveProperty('level');
});

const row = (kind: RevitParamRow['kind'], param: Partial<RevitParameter> = {}): RevitParamRow => ({
  key: 'KEY',
  name: 'Some',
  value: '',
  readOnly: false,
  varies: false,
  kind,
  param: { name: 'Some', ...param },
});
const LEVEL = { id: 7, name: 'Level 2' };

test.for([
  [row('mm'), '1,250', undefined, { value: 1.25, display: '1250 mm' }],
  [row('mm'), '12.7', undefined, { value: 0.013, display: '13 mm' }],
  [row('deg'), '12.345°', undefined, { value: 12.345, display: '12.35°' }],
  [row('number', { unit: 'l/s' }), '3 l/s', undefined, { value: 3, display: '3 l/s' }],
  [row('text'), ' A ', undefined, { value: 'A', display: 'A' }],
  [row('yesno'), '1', undefined, { value: 1, display: 'Yes' }],
  [row('level'), 'Level 2', LEVEL, { value: { id: 7 }, display: 'Level 2' }],
  [row('workset'), 'Level 2', LEVEL, { type: 'workset', id: 7, name: 'Level 2' }],
  [row('phase'), 'x', undefined, null],
] as const)('%o with "%s" is sent to Revit as an edit', ([changed, text, option, edit]) => {
  const set = edit && 'value' in edit ? { type: 'set', key: 'KEY', name: 'Some' } : {};
  expect(editOfRow(changed, text, option)).toEqual(edit && { ...set, ...edit });
});

test('invalid numbers are rejected', () => {
  expect(() => editOfRow(row('number'), 'abc')).toThrow('"abc" is not a number Revit accepts for Some');
  expect(() => editOfRow(row('mm'), '2,75')).toThrow('Lengths are in mm: type 2.75m for metres, or 2.75mm');
});

test('an edit leaves out elements that lack the parameter', () => {
  const details = (...keys: readonly string[]) =>
    ({
      record: { parameters: Object.fromEntries(keys.map((key) => [key, {}])) },
    }) as unknown as RevitKnownDetails;
  const known = new Map([
    ['1', details('SILL')],
    ['2', details('MARK')],
  ]);
  expect(elementsWith('SILL', ['1', '2', '3'], known)).toEqual(['1', '3']);
});
