import { expect, test } from 'vitest';
import type { RevitParameter } from '../../../../../shared/cad/revit/operations';
import { revitParamGroupName } from './paramGroups';
import { mergeRevitParams, revitParamDisplay, revitParamEditText, revitParamKind } from './paramRows';

const LEVELS = new Set(['Level 1']);
const param = (more: Partial<RevitParameter>): RevitParameter => ({ name: 'Some', ...more });
const offset = (value: number, more: Partial<RevitParameter> = {}) =>
  param({ name: 'Base Offset', group: 'PG_CONSTRAINTS', storage: 'Double', unit: 'm', value, ...more });

test.for([
  ['WALL_BASE_OFFSET', { storage: 'Double', unit: 'm', value: 3.0004 }, '3000 mm', 'mm', '3000'],
  ['ANGLE', { storage: 'Double', unit: 'deg', value: 12.5 }, '12.50°', 'deg', '12.5'],
  ['AREA', { storage: 'Double', unit: 'm2', value: 7, read_only: true }, '7.00 m²', 'readonly', '7.00 m²'],
  ['ROOM_BOUNDING', { storage: 'Integer', value: 0, display: 'No' }, 'No', 'yesno', 'No'],
  ['LOCATION_LINE', { storage: 'Integer', value: 3, display: '3' }, '3', 'readonly', '3'],
  ['SOME_LEVEL', { storage: 'ElementId', value: 7, display: 'Level 1' }, 'Level 1', 'level', 'Level 1'],
  ['WALL_HEIGHT_TYPE', { storage: 'ElementId', value: -1 }, '-1', 'level', '-1'],
  ['ELEM_PARTITION_PARAM', { storage: 'Integer', value: 2, display: 'Shell' }, 'Shell', 'workset', 'Shell'],
  ['ALL_MODEL_MARK', { storage: 'String', value: null }, '', 'text', ''],
] as const)('%s %o reads "%s" and is edited as %s from "%s"', ([key, fields, display, kind, text]) => {
  const parameter = param(fields);
  expect(revitParamDisplay(parameter)).toBe(display);
  expect(revitParamKind(key, parameter, LEVELS)).toBe(kind);
  expect(revitParamEditText(kind, display, parameter.value)).toBe(text);
});

test.for([
  ['autodesk.parameter.group:identityData-2.0.0', 'Identity Data'],
  ['PG_MECHANICAL_AIRFLOW', 'Mechanical - Airflow'],
  ['PG_GEOMETRY', 'Dimensions'],
  ['PG_ENERGY_ANALYSIS', 'Energy Analysis'],
  [undefined, 'Other'],
] as const)('the group %s is called %s', ([id, name]) => {
  expect(revitParamGroupName(id)).toBe(name);
});

test('the parameters of several elements are merged, including unconfirmed edits', () => {
  const mark = param({ name: 'Mark', group: 'PG_IDENTITY_DATA', storage: 'String', value: 'A' });
  const energy = param({ name: 'Load', group: 'PG_ENERGY_ANALYSIS', storage: 'String', value: '' });
  const walls: Parameters<typeof mergeRevitParams>[0] = [
    { id: 1, parameters: { LOAD: energy, MARK: mark, OFFSET: offset(0), TYPE: param({ is_type: true }) } },
    { id: 2, parameters: { OFFSET: offset(0.5), FIRST: offset(1), MARK: { ...mark, read_only: true } } },
  ];
  const rows = (ahead: Parameters<typeof mergeRevitParams>[1]) =>
    mergeRevitParams(walls, ahead, LEVELS).map((group) => [
      group.label,
      ...group.rows.map(({ key, value, kind }) => `${key} ${kind} ${value}`),
    ]);
  expect(rows(new Map())).toEqual([
    ['Constraints', 'OFFSET mm <varies>', 'FIRST mm 1000 mm'],
    ['Identity Data', 'MARK readonly A'],
    ['Energy Analysis', 'LOAD text '],
  ]);
  expect(rows(new Map([['2', { OFFSET: offset(0) }]]))[0]).toContain('OFFSET mm 0 mm');
});

test('rows with the same name say to which categories they belong', () => {
  const category = (name: string) => ({ builtin: name, name });
  const elements: Parameters<typeof mergeRevitParams>[0] = [
    { id: 1, category: category('Walls'), parameters: { WALL_OFFSET: offset(0) } },
    { id: 2, category: category('Columns'), parameters: { COLUMN_OFFSET: offset(1), MARK: param({}) } },
  ];
  const [constraints, other] = mergeRevitParams(elements, new Map(), LEVELS);
  expect(constraints?.rows.map(({ name }) => name)).toEqual(['Base Offset (Walls)', 'Base Offset (Columns)']);
  expect(other?.rows.map(({ name }) => name)).toEqual(['Some']);
});
