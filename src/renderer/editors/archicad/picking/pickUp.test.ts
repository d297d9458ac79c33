import { expect, test } from 'vitest';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { FieldValue, InfoField } from '../editorTypes';
import { injectParameters, pickedSettings, pickUpFields } from './pickUp';

/** Creates a field for a detail with the same key. */
const field = (key: string, more: Partial<InfoField> = {}): InfoField => ({
  key,
  label: key,
  kind: 'length',
  read: (details) => details?.[key] as FieldValue | undefined,
  edit: (type, value) => ({ op: 'modify', fields: { [type]: { [key]: value } } }),
  ...more,
});

const FIELDS: readonly InfoField[] = [
  field('relativeTopStory'),
  field('height', { refuse: (value) => (Number(value) > 9 ? 'too high' : null) }),
  field('name', { kind: 'text' }),
  field('own', { inject: false }),
  field('flipped', { blocked: () => 'not of this one' }),
  field('GLASS', { edit: (_, value) => ({ op: 'ac.gdl', params: [{ name: 'GLASS', value }] }) }),
];

const walls = ['a', 'b'].map((guid) => planElement('Wall', guid, { layer: 2 }));
const [wall = planElement('Wall', 'a')] = walls;
const plan = planOf(walls);
const details = { relativeTopStory: 1, height: 3, name: 'x', own: 1, flipped: 1, GLASS: 0.2 };

test('picking up an element reads the settings that can be transferred', () => {
  const picked = pickUpFields(wall, details, plan, FIELDS);
  expect(picked).toEqual({ type: 'Wall', layer: 2, values: { relativeTopStory: 1, height: 3, GLASS: 0.2 } });
  expect(pickUpFields(wall, undefined, plan, FIELDS).values).toEqual({});
});

test('the tool draws with the picked-up settings and keeps its geometry method', () => {
  const described = {
    layerIndex: 2,
    details: { height: 3, referenceLineLocation: 'Outside', relativeTopStory: 1, other: 1 },
  };
  const before = { wall: { method: 'chained', values: { height: 2, thickness: 0.3 } } };
  const picked = pickedSettings('Wall', described, before);
  expect(picked).toMatchObject({
    tool: 'wall',
    settings: {
      method: 'chained',
      values: {
        height: 3,
        thickness: 0.3,
        referenceLineLocation: 'Outside',
        topLink: '1',
        layerIndex: 2,
      },
    },
  });
  expect(picked?.settings.values).not.toHaveProperty('other');
  expect(pickedSettings('Drawing', described, before)).toBeNull();
});

test('injected settings are combined into few operations', () => {
  const picked = pickUpFields(wall, details, plan, FIELDS);
  const ids = ['a', 'b'];
  const expected = [
    { op: 'ac.modify', elementType: 'Wall', ids, fields: { height: 3 } },
    { op: 'ac.gdl', ids, params: [{ name: 'GLASS', value: 0.2 }] },
  ];
  expect(injectParameters(picked, walls, plan, FIELDS)).toEqual(expected);
  expect(injectParameters({ ...picked, layer: 5 }, walls, plan, FIELDS)).toEqual([
    ...expected,
    { op: 'ac.header', ids, set: { layerIndex: 5 } },
  ]);
  const high = { ...picked, values: { height: 10 } };
  expect(injectParameters(high, walls, plan, FIELDS)).toBe('too high');
});
