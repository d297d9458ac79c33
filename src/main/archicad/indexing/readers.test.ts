import { expect, test } from 'vitest';
import { answerAsArchicad, done, refused } from '../testing/answerAsArchicad';
import { ArchicadCommandSession } from './ArchicadCommandSession';
import { readMepPorts } from './mep';
import { gdlValue, ifcValue, quantityKey, readElementSettings } from './parameters';
import { propertyValueCell, samplePropertyAvailability } from './properties';
import { readSubelements, readZoneBoundaries } from './relations';

const Z = 'A0000000-0000-4000-8000-000000000001';
const Y = 'A0000000-0000-4000-8000-000000000002';
const W = 'A0000000-0000-4000-8000-000000000003';
const S = 'A0000000-0000-4000-8000-000000000004';
const element = (guid: string) => ({ elementId: { guid } });

const choice = (displayValue: string) => ({ type: 'displayValue', displayValue });
const constant = (nonLocalizedValue: string) => ({ type: 'nonLocalizedValue', nonLocalizedValue });

test.each([
  ['String', 'string', 'F90', { num: null, text: 'F90' }],
  ['String', 'string', '', null],
  ['Boolean', 'boolean', false, { num: 0, text: 'No' }],
  ['Real', 'length', 2.5, { num: 2.5, text: null }],
  ['Integer', 'singleEnum', choice('12'), { num: 12, text: '12' }],
  ['String', 'singleEnum', choice('12'), { num: null, text: '12' }],
  ['String', 'singleEnum', constant('ext'), { num: null, text: 'Außen' }],
  ['String', 'multiEnum', [choice('A'), constant('ext')], { num: null, text: 'A; Außen' }],
  ['Boolean', 'booleanList', [true, false], { num: null, text: 'Yes; No' }],
  ['Real', 'numberList', [], null],
])('converts a value of type %s that arrives as %s %j', (valueType, type, value, cell) => {
  const definition = { type: valueType, choices: new Map([['ext', 'Außen']]) };
  expect(propertyValueCell({ status: 'normal', type, value }, definition)).toEqual(cell);
});

test('distinguishes a property without a value from one that the element doesn’t have', () => {
  const definition = { type: 'String', choices: null };
  expect(propertyValueCell({ status: 'userUndefined' }, definition)).toBeNull();
  expect(propertyValueCell({ status: 'notAvailable' }, definition)).toBeUndefined();
});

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

test('adds up the area that an element bounds of a room, and finds the adjacent rooms', async () => {
  const part = { connectedElementId: { guid: W }, isExternal: false };
  const boundaries = [
    { ...part, area: 4.00001, neighbouringZoneElementId: { guid: Y } },
    { ...part, area: 6, isExternal: true, neighbouringZoneElementId: { guid: Z } },
  ];
  const port = await answerAsArchicad(() =>
    done({ zoneBoundaries: [{ error: { code: 1 } }, { boundaries }] }),
  );
  expect(await readZoneBoundaries(new ArchicadCommandSession(port), [Y, Z])).toEqual([
    [Z, 'bounded_by', W, { area: 10, external: true, neighbours: [Y] }],
    [Z, 'other', Y, { rel: 'adjacent_zone', via: [W] }],
  ]);
});

test('removes the element type from the names of its parts', async () => {
  const parts = { cWallPanels: [element(Y), element(W)], railingPosts: [element(Z)] };
  const port = await answerAsArchicad(() => done({ subelements: [parts] }));
  expect(await readSubelements(new ArchicadCommandSession(port), [W])).toEqual([
    [W, 'has_part', Y, { part: 'panels' }],
    [W, 'has_part', Z, { part: 'posts' }],
  ]);
});

test('distinguishes round ports from others, and reads their connections', async () => {
  const common = { domain: 'Duct', width: 0.2, height: 0.3, systemId: { guid: S } };
  const ports = [
    { ...common, portId: { guid: Y }, shape: 'Circular', flow: 'FlowIn', position: { x: 1, y: 2 } },
    {
      ...common,
      portId: { guid: Z },
      shape: 'Rectangular',
      isPhysicallyConnected: true,
      connectedElementId: { guid: Y },
      connectedPortId: { guid: S },
    },
  ];
  const port = await answerAsArchicad(() => done({ elements: [{ ports }] }));
  const read = await readMepPorts(new ArchicadCommandSession(port), [W]);
  expect(read.ports[0]).toMatchObject({ d: 0.2, flow: 'in', origin: [1, 2, 0], system: `mepsys:${S}` });
  expect(read.ports[0]).not.toHaveProperty('w');
  expect(read.ports[1]).toMatchObject({ w: 0.2, h: 0.3, connected: true, dir: null });
  expect(read.port_links).toEqual([[W, Z, Y, S]]);
  expect(read.relations).toEqual([[W, 'member_of_system', `mepsys:${S}`, null]]);
});

test('determines the properties of a type once, based on thirty of its elements', async () => {
  const asked: unknown[] = [];
  const port = await answerAsArchicad((command, parameters) => {
    if (command.startsWith('API.')) return refused(4010);
    asked.push(parameters);
    const values = [{ isAvailable: true, propertyValue: { value: '' } }, { isAvailable: false }];
    return done({ propertyValuesForElements: [{ error: {} }, { propertyValues: values }] });
  });
  const io = new ArchicadCommandSession(port);
  const definition = {
    name: '',
    group: '',
    description: '',
    type: 'String',
    collection: 'Single',
    measure: '',
    source: 'StaticBuiltIn' as const,
    isEditable: false,
    isExpression: false,
    choices: null,
  };
  const learned = new Map<string, ReadonlySet<string>>();
  const ids = Array.from({ length: 291 }, (_, index) => String(index));
  for (const _time of [1, 2]) {
    const perType = [Y, Z].map((guid) => ({ ...definition, guid }));
    await samplePropertyAvailability(io, new Map([['Wall', ids]]), perType, learned);
  }
  const sampled = Array.from({ length: 30 }, (_, index) => element(String(index * 10)));
  expect(asked).toMatchObject([{ elements: sampled }]);
  expect(learned).toEqual(new Map([['Wall', new Set([Y])]]));
  expect([...io.missing]).toEqual(['API.GetPropertyValuesOfElements']);
});
