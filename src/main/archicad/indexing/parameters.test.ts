import { expect, test } from 'vitest';
import { gdlValue, ifcValue, quantityKey, readElementSettings } from './parameters';

const W = 'A0000000-0000-4000-8000-000000000003';

test.each([
  [{ name: 'A', type: 'Length', value: 0.9, flags: ['Hidden'] }, { num: 0.9, text: null }, 'm'],
  [{ name: 'gs_x', type: 'Length', value: 0.9, flags: ['Hidden'] }, undefined, undefined],
  [{ name: 'tilt', type: 'Angle', value: 180 }, { num: Math.PI, text: null }, 'rad'],
  [{ name: 'oak', type: 'Integer', value: 2, valueDescription: 'Oak' }, { num: 2, text: 'Oak' }, null],
  [{ name: 'grid', type: 'RealNum', value: [1, 2] }, { num: null, text: '[1,2]' }, null],
  [{ name: 'about', type: 'Title', value: 'About' }, undefined, undefined],
])('converts the GDL parameter %j', (parameter, cell, unit) => {
  const kept = gdlValue(parameter);
  expect([kept?.cell, kept?.key.unit]).toEqual([cell, unit]);
});

test('treats IFC values as numbers only if their type is numeric', () => {
  const read = (valueType: string, value: string) => ifcValue({ name: 'N', valueType, value })?.cell.num;
  expect([read('IfcLengthMeasure', '1.5e-3'), read('IfcLabel', '15'), read('IfcReal', 'ten')]).toEqual([
    0.0015,
    null,
    null,
  ]);
});

test('assigns units to quantities', () => {
  const units = ['netWallArea', 'grossVolume', 'centerLength', 'doorNumber'].map((name) => quantityKey(name));
  expect(units.map(({ name, unit, storage }) => [name, unit, storage])).toEqual([
    ['Net wall area', 'm2', 'double'],
    ['Gross volume', 'm3', 'double'],
    ['Center length', 'm', 'double'],
    ['Door number', null, 'integer'],
  ]);
});

test('reads nested settings of an element', () => {
  const settings = readElementSettings({
    buildingMaterialId: { guid: W },
    compositeId: { guid: '00000000-0000-0000-0000-000000000000' },
    polygonOutline: [{ x: 1, y: 2 }],
    pen: { penIndex: 3, isOverridden: false },
    a: { b: { c: { d: 1, e: { tooDeep: 1 } } } },
    tags: ['x', 'y'],
  });
  expect(settings.map(({ key, cell, ref }) => [key.key, cell.num ?? cell.text, ref])).toEqual([
    ['detail:buildingMaterialId', W, `mat:${W}`],
    ['detail:pen.penIndex', 3, null],
    ['detail:pen.isOverridden', 0, null],
    ['detail:a.b.c.d', 1, null],
    ['detail:tags', 'x; y', null],
  ]);
});
