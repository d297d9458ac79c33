import { expect, test } from 'vitest';
import type { PlanElement, WallBlock } from '../../../../shared/cad/plan';
import { at } from '../../../plans/testing/house';
import { planDoor, planOf, planWall } from '../../../plans/testing/planOf';
import type { FieldValue } from '../editorTypes';
import { type Selected, selected as selectedFields } from './testing/selected';

const wall = (guid: string, length: number, changes: Partial<WallBlock> = {}) =>
  planWall(guid, at(0, 0), at(length, 0), changes);

const NEIGHBOUR = wall('neighbour', 5, { a: at(4, -2), b: at(4, 2) });
const DOOR = planDoor('D', 'one', 2.5, { width: 0.9 });

const selected = (elements: readonly PlanElement[], details: Selected['details'] = {}) =>
  selectedFields({ elements, details, others: [NEIGHBOUR, DOOR] });

const ONE = wall('one', 4);

test('a value is shown if it is the same for all walls, and otherwise marked as varying or unread', () => {
  const two = wall('two', 4, { height: 3 + 5e-8, topLink: 1 });
  const walls = selected([wall('one', 4, { height: 3 }), two]);
  expect(walls.value('height')).toEqual({ kind: 'known', value: 3 });
  expect(walls.value('topLink')).toEqual({ kind: 'unread' });
  expect(selected([ONE, wall('two', 5)]).value('length')).toEqual({ kind: 'varies' });
  const curved = wall('two', 2, { arcAngle: -Math.PI });
  expect(selected([curved]).value('length')).toEqual({ kind: 'known', value: expect.closeTo(Math.PI) });
  expect(selected([ONE], { one: { begThickness: 0.2, endThickness: 0.3 } }).value('thickness')).toEqual({
    kind: 'unread',
  });
});

test.each<[string, string, FieldValue, string | null]>([
  [
    'a wall cannot become too short for its doors',
    'length',
    2.94,
    expect.stringContaining('at least 2950 mm'),
  ],
  ['a wall may end directly after its last door', 'length', 2.95, null],
  ['a wall needs a minimum length', 'length', 0.005, 'A wall must be at least 10 mm long.'],
  ['a thickness is more than zero', 'thickness', 0, 'Thickness must be more than 0'],
  ['the number of a pen is an integer', 'contourPen', 2.5, 'Cut Line Pen must be a whole number'],
  ['the number of a pen is at most 255', 'cutFillPen', 256, expect.stringMatching(/must be at most 255$/)],
  ['the override of a pen can be removed', 'cutFillPen', '', null],
])('%s', (_, key, value, refusal) => {
  expect(selected([ONE], { one: {} }).refusal(key, value)).toEqual(refusal);
});

test('each wall is lengthened in its own direction, and the user is told if it no longer meets another wall', () => {
  const up = wall('up', 0, { b: at(0, 2) });
  const walls = selected([ONE, up], { one: {}, up: {} });
  const reshape = (id: string, end: object) => ({
    op: 'ac.geom',
    ids: [id],
    command: 'setGeometry',
    fields: { endCoordinate: end },
  });
  expect(walls.edit('length', 3)).toEqual({
    op: 'batch',
    label: 'Change Wall',
    specs: [reshape('one', at(3, 0)), reshape('up', at(0, 3))],
  });
  expect(walls.after('length', 3)).toMatch(/^This wall no longer meets/);
  expect(selected([up]).after('length', 3)).toBeNull();
});

test('fields that depend on another setting are blocked, with the reason', () => {
  const linked = selected([ONE, wall('two', 4, { topLink: 1 })]);
  expect(linked.blocked('height')).toMatch(/^Height follows the linked story/);
  expect(linked.blocked('topOffset')).toBe('Only a linked wall has a top offset');
  const composite = { structureType: 'Composite', compositeId: { guid: 'c' } };
  const mixed = selected([ONE, wall('two', 4)], { one: composite, two: { structureType: 'Basic' } });
  expect(mixed.blocked('thickness')).toMatch(/^Its thickness comes from the composite/);
  expect(mixed.blocked('structureId')).toMatch(/^These elements differ in structure/);
  expect(selected([ONE]).keys).not.toContain('aboveViewLinePen');
  expect(selected([ONE]).blocked('length')).toBe('Reading the wall from Archicad…');
  const many = Array.from({ length: 201 }, (_, at) => wall(`${at}`, 4));
  expect(selected(many).blocked('length')).toMatch(/up to 200 walls/);
});

test('choosing another type of structure selects the first structure of that type that walls can have', () => {
  const walls = selected([ONE], { one: { structureType: 'Basic' } });
  const composites = planOf([]).composites.filter(({ useWith }) => !useWith || useWith.includes('Wall'));
  const fields = { structureType: 'Composite', compositeId: { guid: composites[0]?.guid } };
  expect(walls.edit('structureType', 'Composite')).toMatchObject({
    specs: [{ op: 'ac.modify', elementType: 'Wall', ids: ['one'], fields }],
  });
  expect(walls.options('topLink')).toContain('1. Attic (Home + 1)');
});
