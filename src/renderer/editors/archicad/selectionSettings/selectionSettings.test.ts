import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { at } from '../../../plans/testing/house';
import { planElement, planOf, planWall } from '../../../plans/testing/planOf';
import type { FieldContext } from '../editorTypes';
import { infoFieldsOf } from '../fields/infoFields';
import { fieldEditSpec, selectionFields } from '../fields/selectionFields';
import type { SettingValue } from '../palettes/infoBox/settings';
import { readSelectionSettings } from './readSelectionSettings';
import {
  fieldKey,
  type StagedChange,
  type StagedChanges,
  stagedEdit,
  withChange,
  withChanges,
} from './stagedChanges';

const wall = planWall('W', at(0, 0), at(4, 0));
const slab = planElement('Slab', 'S', { slab: { outline: [], holes: [], level: 0, thickness: 0.2 } });

const contextOf = (element: typeof wall, details = {}): FieldContext => ({
  plan: planOf([element]),
  elements: [element],
  details: new Map([[element.guid, details]]),
});

function changed(type: string, key: string, shown: SettingValue): readonly [string, StagedChange] {
  const field = infoFieldsOf(type).find((each) => each.key === key);
  if (!field) throw new Error(`No field ${key}`);
  const value = shown as string;
  return [fieldKey(key), { shown, edit: (context) => fieldEditSpec(field, [type], value, context) }];
}
const toStory = (index: number): readonly [string, StagedChange] => [
  'story',
  { shown: String(index), edit: () => ({ op: 'ac.header', set: { floorIndex: index } }) },
];

test('all changes are one undo step, and a link to a story takes precedence over a height', () => {
  const height = changed('Wall', 'height', 2.5);
  const context = contextOf(wall);
  const editOf = (changes: StagedChanges) => stagedEdit(changes, context, 1);
  expect(editOf(new Map([height, changed('Wall', 'topLink', '1')]))).toMatchObject({
    fields: { Wall: { relativeTopStory: 1 } },
  });
  expect(editOf(new Map([height, changed('Wall', 'topLink', '0')]))).toMatchObject({
    fields: { Wall: { height: 2.5, relativeTopStory: 0 } },
  });
  expect(editOf(new Map([height, toStory(1)]))).toMatchObject({
    op: 'batch',
    label: 'Change Wall',
    specs: [{ op: 'modify' }, { op: 'ac.header' }],
  });
  expect(editOf(new Map())).toBeNull();
});

test('if an edit also moves the slab to another story, its offset is relative to that story', () => {
  const { stories } = planOf([]);
  const above = stories.find(({ index }) => index === 1);
  const edit = stagedEdit(new Map([changed('Slab', 'level', 0.5), toStory(1)]), contextOf(slab), 1);
  expect(edit).toMatchObject({
    specs: [{ specs: [{ fields: { floorIndex: 1, zCoordinate: (above?.level ?? 0) + 0.5 } }] }, {}],
  });
});

test('fields that an unsent change unblocks can be edited immediately', () => {
  const context = contextOf(wall, { relativeTopStory: 1 });
  const heightBlock = (of: FieldContext) =>
    selectionFields('Wall', undefined, of)
      .find(({ key }) => key === 'height')
      ?.blocked?.(of);
  expect(heightBlock(context)).toMatch(/^Height follows/);
  expect(heightBlock(withChanges(context, new Map([changed('Wall', 'topLink', '0')])))).toBeNull();
});

const id = (guid: string) => ({ guid });

test('choosing Basic keeps the materials of walls that are Basic already, until a material is chosen for all', () => {
  const basic = (guid: string) => ({ structureType: 'Basic', buildingMaterialId: id(guid) });
  const details = new Map<string, object>([
    ['A', basic('BRICK')],
    ['B', basic('WOOD')],
    ['C', { structureType: 'Composite', compositeId: id('LAYERS') }],
  ]) as FieldContext['details'];
  const elements = [...details.keys()].map((guid) => planWall(guid, at(0, 0), at(4, 0)));
  const context = { plan: planOf(elements), elements, details };
  const materialsAfter = (changes: StagedChanges) =>
    [...withChanges(context, changes).details.values()].map((each) => [
      each.structureType,
      each.buildingMaterialId,
    ]);

  const [typeKey, type] = changed('Wall', 'structureType', 'Basic');
  const staged = withChange(new Map(), typeKey, type);
  expect(stagedEdit(staged, context, 3)).toMatchObject({ specs: [{ op: 'ac.modify', ids: ['C'] }] });
  expect(materialsAfter(staged)).toEqual(['BRICK', 'WOOD', 'BRICK'].map((guid) => ['Basic', id(guid)]));

  const [materialKey, material] = changed('Wall', 'structureId', 'material:STONE');
  const all = withChange(staged, materialKey, material);
  expect(stagedEdit(all, context, 3)).toMatchObject({
    fields: { Wall: { structureType: 'Basic', buildingMaterialId: id('STONE') } },
  });
});

const ANSWERS: Readonly<Record<string, object>> = {
  GetDetailsOfElements: { detailsOfElements: [{ details: { height: 2 } }, { error: {} }] },
  GetAllProperties: {
    properties: [
      {
        propertyId: id('p'),
        propertyName: 'Rating',
        possibleEnumValues: [{ enumValue: { displayValue: 'F90' } }],
      },
      { propertyId: id('q'), propertyName: 'Only of one' },
    ],
  },
  GetPropertyValuesOfElements: {
    propertyValuesForElements: [
      { propertyValues: [{ propertyValue: { value: 'F90' } }, { propertyValue: { value: 'x' } }] },
      { propertyValues: [{ propertyValue: { value: 'F90' } }, { isAvailable: false }] },
    ],
  },
  GetClassificationSystems: {
    classificationSystems: [{ classificationSystemId: id('s'), name: 'Parts', version: '2' }],
  },
  GetClassificationsOfElements: {
    elementClassifications: [
      { classificationIds: [{ classificationId: { classificationItemId: id('i') } }] },
      { classificationIds: [{}] },
    ],
  },
  GetAllClassificationsInSystem: {
    classificationItems: [
      { classificationItem: { classificationItemId: id('i'), id: '1', name: 'Wall', children: [] } },
      { classificationItem: { name: 'Nameless', children: [{ classificationItemId: id('lost') }] } },
    ],
  },
  GetElementCategories: {
    categories: [
      { categoryId: id('1'), type: 'Position', values: [{ categoryValueId: id('V'), name: 'Interior' }] },
      { categoryId: id('2'), type: 'RenovationFilter', values: [{ categoryValueId: id('r'), name: 'All' }] },
      { categoryId: id('3'), type: 'Unseen', values: [{ categoryValueId: id('u'), isVisibleOnUI: false }] },
    ],
  },
  GetCategoryValuesOfElements: {
    categoryValuesOfElements: ['V', 'V'].map((guid) => ({
      categoryValues: [{ type: 'Position', categoryValueId: id(guid) }],
    })),
  },
  GetGDLParametersOfElements: {
    gdlParametersOfElements: [
      {
        parameters: [
          { name: 'A', type: 'Length', value: 1 },
          { name: 'fixed', type: 'String', value: 'x', flags: ['Fixed'] },
          { name: 'secret', type: 'String', flags: ['Hidden'] },
          { name: 'table', type: 'Length', dimension1: 3 },
        ],
      },
      { parameters: [{ name: 'A', type: 'Length', value: 2 }] },
    ],
  },
};

test('only settings that all elements have are listed, and missing data does not affect other settings', async () => {
  const call = vi.fn(async ({ command }: { command: string }) => ({ ok: true, result: ANSWERS[command] }));
  globalThis.dolva = fakeDolva({ archicad: { call: call as never } }).api;
  const data = await readSelectionSettings('/House.pln', ['a', 'b'], true);
  expect([...data.details]).toEqual([['a', { height: 2 }]]);
  expect(data.properties).toMatchObject([
    { name: 'Rating', choices: new Map([['F90', 'F90']]), value: 'F90' },
  ]);
  expect(data.systems).toMatchObject([{ title: 'Parts 2', value: null }]);
  expect(data.systems[0]?.options.map(({ label }) => label)).toEqual(['Unclassified', '1 Wall']);
  expect(data.categories).toMatchObject([{ name: 'Position', value: 'V' }]);
  expect(data.parameters).toMatchObject([
    { name: 'A', varies: true, isEditable: true },
    { name: 'fixed', varies: true, isEditable: false },
  ]);

  await readSelectionSettings('/House.pln', Array.from({ length: 51 }, String), true);
  const requests = call.mock.calls.filter(([{ command }]) => command === 'GetGDLParametersOfElements');
  expect(requests).toHaveLength(1);

  call.mockImplementation(async () => ({ ok: false }) as never);
  expect(await readSelectionSettings('/House.pln', ['a'], true)).toMatchObject({
    isUnread: true,
    properties: [],
    systems: [],
    categories: [],
    parameters: null,
  });
});
