import { expect, test } from 'vitest';
import {
  type AttributeChanges,
  attributeEdit,
  attributeEdits,
  changesLeft,
  NO_CHANGES,
} from './attributeChanges';
import { textChange } from './kit/managed';
import { changedNotes, changedUnits, decimalsFrom, quantityRows } from './projectInfo';
import { creationOf, propertyGroups } from './propertyDefinitions';

const attribute = (guid: string, index: number, name: string) => ({ attributeId: { guid }, index, name });
const oak = { ...attribute('OAK', 3, 'Oak'), texture: { name: 'planks' } };
const glass = attribute('GLASS', 4, 'Glass');
const living = attribute('LIVING', 1, 'Living');
const lists = new Map([
  ['ZoneCategory', new Map([['LIVING', living]])],
  [
    'Surface',
    new Map([
      ['OAK', oak],
      ['GLASS', glass],
    ]),
  ],
]);
const surfaces = lists.get('Surface') ?? new Map();
const { set, add, delete: remove } = attributeEdits;
const editOf = (...changes: readonly (readonly [string, AttributeChanges])[]) =>
  attributeEdit(lists, Object.fromEntries(changes));

test('changed attributes of all tabs are sent whole, with their previous values, and deletions come last', () => {
  const changed = remove(set(NO_CHANGES, 'OAK', { name: 'Larch' }), 'GLASS');
  expect(editOf(['Surface', changed], ['ZoneCategory', set(NO_CHANGES, 'LIVING', { name: 'Life' })])).toEqual(
    {
      deletedNames: ['Glass'],
      ops: [
        {
          op: 'ac.attr.save',
          attributeType: 'ZoneCategory',
          items: [{ data: { ...living, index: '1', name: 'Life' }, before: { ...living, index: '1' } }],
        },
        {
          op: 'ac.attr.save',
          attributeType: 'Surface',
          items: [{ data: { ...oak, index: '3', name: 'Larch' }, before: { ...oak, index: '3' } }],
        },
        { op: 'ac.attr.delete', attributes: [{ attributeType: 'Surface', guid: 'GLASS' }] },
      ],
    },
  );
});

test('new attributes get unused names, and changes that were reverted are not sent', () => {
  const item = { name: 'New Surface', transparency: 0 };
  const two = add(add(NO_CHANGES, 'new:1', item, surfaces), 'new:2', item, surfaces);
  expect(editOf(['Surface', set(two, 'new:1', { transparency: 9 })]).ops).toEqual([
    {
      op: 'ac.attr.save',
      attributeType: 'Surface',
      items: [{ data: { ...item, transparency: 9 } }, { data: { ...item, name: 'New Surface 2' } }],
    },
  ]);
  const none = remove(
    remove(set(set(two, 'OAK', { name: 'Elm' }), 'OAK', { name: 'Oak' }), 'new:1'),
    'new:2',
  );
  expect(editOf(['Surface', none])).toEqual({ ops: [], deletedNames: [] });
  expect(editOf(['Surface', remove(set(NO_CHANGES, 'OAK', { name: 'Elm' }), 'OAK')]).ops).toHaveLength(1);
});

test('changes that Archicad did not apply remain in the dialog', () => {
  const changes: AttributeChanges = {
    set: { OAK: { name: 'Larch' } },
    added: { 'new:1': { name: 'Clay' }, 'new:2': { name: 'Glass' } },
    deleted: ['STEEL', 'GLASS'],
  };
  const now = new Map([...surfaces, ['CLAY', attribute('CLAY', 5, 'Clay')]]);
  expect(changesLeft(now, changes, ['Glass'])).toEqual({
    ...changes,
    added: { 'new:2': { name: 'Glass' } },
    deleted: ['GLASS'],
  });
});

test('only project notes and units that differ are sent', () => {
  expect(changedNotes({ client: 'Berg', city: 'Lindau' }, { city: 'Bregenz', client: 'Berg' })).toEqual({
    city: 'Bregenz',
  });
  const units = { length: { unit: 'Meter', decimals: 2, accuracy: 1 }, volume: { unit: 'CubicMeter' } };
  const chosen = { length: { decimals: 3, unit: 'Meter' }, volume: { decimals: 1 } };
  expect(changedUnits(units, chosen)).toEqual({ length: { decimals: 3 }, volume: { decimals: 1 } });
  expect(changedUnits(units, { length: { decimals: 2 } })).toEqual({});
  expect(quantityRows(units, chosen).map(({ label, decimals }) => `${label} ${decimals}`)).toEqual([
    'Length 3',
    'Volume 1',
  ]);
  expect([9, -1, 2.6].map(decimalsFrom)).toEqual([5, 0, 3]);
});

test('only the fields of a definition that differ are sent', () => {
  const before = { name: 'Remark', description: '' };
  expect(textChange(before, { name: 'Remark', description: 'By hand' })).toEqual({
    set: { description: 'By hand' },
    before: { description: '' },
  });
  expect(textChange(before, { name: 'Remark' })).toBeNull();
});

test('a new property needs a name and an existing group, which may be empty', () => {
  const form = { kind: 'property', name: ' Price ', group: 'Costs', type: 'number' } as const;
  const groups = propertyGroups([], ['Costs']);
  expect(creationOf(form, groups)).toMatchObject({ op: 'ac.prop.create', name: 'Price', group: 'Costs' });
  expect(creationOf(form, [])).toBeNull();
  expect(creationOf({ ...form, name: '  ' }, groups)).toBeNull();
  expect(creationOf({ ...form, kind: 'group' }, [])).toEqual({ op: 'ac.prop.groupCreate', name: 'Price' });
});
