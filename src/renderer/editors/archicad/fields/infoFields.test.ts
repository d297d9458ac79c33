import { expect, test } from 'vitest';
import type { PlanElement } from '../../../../shared/cad/plan';
import { at, rectangle } from '../../../plans/testing/house';
import { planDoor, planElement, planWall } from '../../../plans/testing/planOf';
import { selected } from './testing/selected';

const known = (value: unknown) => ({ kind: 'known', value });
const UNREAD = { kind: 'unread' };

// Building

const slab = (guid: string, story = 0, more: Partial<PlanElement> = {}) =>
  planElement('Slab', guid, {
    story,
    slab: { outline: rectangle(0, 0, 4, 4), holes: [], level: 0, thickness: 0.2 },
    ...more,
  });

test('the offset of a slab is relative to its own story, and slabs with equal results share an operation', () => {
  const story = (index: number, level: number) => ({ index, name: `${index}`, level, height: 3 });
  const slabs = selected({
    elements: [slab('a'), slab('b', 1), slab('c'), slab('lost', 7)],
    changes: { stories: [story(0, 0), story(1, 3)] },
  });
  const moved = (ids: readonly string[], zCoordinate: number, floorIndex: number) => ({
    op: 'ac.modify',
    elementType: 'Slab',
    ids,
    fields: { zCoordinate, floorIndex },
  });
  expect(slabs.edit('level', 0.5)).toEqual({
    op: 'batch',
    label: 'Change Slab',
    specs: [moved(['a', 'c'], 0.5, 0), moved(['b'], 3.5, 1)],
  });
});

test('only composite slabs have a core, and their thickness is defined by the composite', () => {
  const details = { a: { structureType: 'Composite' }, b: { structureType: 'Basic' } };
  const mixed = selected({ elements: [slab('a'), slab('b')], details });
  expect(mixed.options('referencePlaneLocation')).toEqual(['Slab Top', 'Slab Bottom']);
  expect(mixed.blocked('thickness')).toMatch(/^Its thickness comes from the composite/);
  expect(selected({ elements: [slab('a')], details }).options('referencePlaneLocation')).toHaveLength(4);
  expect(mixed.refusal('floorFillBackgroundPen', -1)).toBeNull();
  expect(mixed.refusal('floorFillBackgroundPen', -2)).toMatch(/must be at least -1$/);
});

const host = planWall('W', at(0, 0), at(5, 0));

test('doors and windows can be changed together if the result fits into their wall', () => {
  const door = planDoor('D', 'W', 1);
  const window = planDoor('F', 'W', 2.5, { kind: 'window' });
  const one = selected({ elements: [door], others: [host, window] });
  const both = selected({ elements: [door, window], others: [host] });
  expect(both.edit('width', 1.2)).toEqual({
    op: 'modify',
    fields: { Door: { width: 1.2 }, Window: { width: 1.2 } },
  });
  const refusals = [
    one.refusal('width', 6),
    one.refusal('width', 2.5),
    one.refusal('centerOffset', 0.2),
    one.refusal('centerOffset', 2),
    one.refusal('centerOffset', 4),
    both.refusal('centerOffset', 4),
    // Each one alone would fit beside the other with its previous width.
    one.refusal('width', 1.6),
    both.refusal('width', 1.6),
  ];
  const overlap = 'Another door or window is in the way';
  expect(refusals).toEqual([
    'The opening is wider than the wall is long',
    'That is off the wall',
    'That is off the wall',
    overlap,
    null,
    overlap,
    null,
    overlap,
  ]);
});

test('fields that the installed add-on cannot change are not offered', () => {
  const roof = { elements: [planElement('Roof', 'r')] };
  expect(selected(roof).keys).not.toContain('angle');
  expect(selected({ ...roof, addonVersion: '1.7.4-dolva.4' }).keys).toContain('angle');
});

// Drafting

/** A half circle, from the left through the bottom to the right. */
const HALF = { radius: 2, ratio: 1, begAngle: Math.PI, endAngle: 0 };

test('all kinds of lines share the fields for line type and pen, and the undo label names the field', () => {
  const style = { pen: 3 };
  const line = planElement('Line', 'l', { line: { ...style, begin: at(0, 0), end: at(1, 0) } });
  const circle = planElement('Circle', 'c', {
    arc: {
      ...style,
      origin: at(0, 0),
      radius: 2,
      ratio: 1,
      angle: 0,
      reflected: false,
      begAngle: 0,
      endAngle: 0,
      whole: true,
    },
  });
  const both = selected({ elements: [line, circle] });
  expect(both.keys).toEqual(['lineTypeId', 'linePenIndex']);
  expect(both.edit('linePenIndex', 5)).toEqual({
    op: 'modify',
    label: 'Set Pen of 2 elements',
    fields: { Line: { linePenIndex: 5 }, Circle: { linePenIndex: 5 } },
  });
  const arc = { ...circle, type: 'Arc' };
  expect(selected({ elements: [arc] }).keys).not.toContain('begAngle');
  const half = selected({ elements: [planElement('Arc', 'h')], details: { h: HALF } });
  expect(half.value('arcLength')).toEqual(known(expect.closeTo(2 * Math.PI)));
});

test('the length of a polyline includes its arcs', () => {
  const polyline = planElement('PolyLine', 'p', {
    polyline: {
      pen: 1,
      points: [at(0, 0), at(3, 0), at(4, 1)],
      arcs: [{ b: 1, e: 2, angle: Math.PI / 2 }],
    },
  });
  expect(selected({ elements: [polyline] }).value('pathLength')).toEqual(
    known(expect.closeTo(3 + Math.PI / 2)),
  );
});

test('a colour that is set for a fill takes precedence over its pen', () => {
  const hatch = planElement('Hatch', 'h', {
    hatch: { outline: [], holes: [], fill: null, foreground: 4, background: 0, contour: 2 },
  });
  const pens = (details: Readonly<Record<string, unknown>>) => {
    const fill = selected({ elements: [hatch], details: { h: details } });
    return [fill.value('fillPenIndex'), fill.value('fillBackgroundPenIndex'), fill.value('foregroundColor')];
  };
  expect(pens({})).toEqual([known(4), UNREAD, UNREAD]);
  expect(pens({ foregroundColor: { red: 1, green: 0.5, blue: 0 } })).toEqual([
    UNREAD,
    UNREAD,
    known('#ff8000'),
  ]);
  expect(selected({ elements: [hatch] }).edit('backgroundColor', '#ff0000')).toMatchObject({
    fields: { Hatch: { backgroundColor: { red: 1, green: 0, blue: 0 } } },
  });
});

// Annotations

test('changing the style of a text with several styles makes it uniform, and the user is informed', () => {
  const text = planElement('Text', 't', {
    text: { position: at(0, 0), angle: 0, height: 2, text: 'Hall', pen: 1, runs: 2 },
  });
  const one = selected({ elements: [text] });
  expect(one.value('textHeight')).toEqual(known(2));
  expect(one.edit('boldOn', 'true')).toEqual({ op: 'modify', fields: { Text: { style: { bold: true } } } });
  expect(one.after('boldOn', 'true')).toMatch(/^This text had several styles/);
  expect(one.after('justification', 'Left')).toBeNull();
});

test('fields of annotations that the plugin cannot change give the reason', () => {
  const label = planElement('Label', 'l', { label: { text: '', position: at(0, 0), labelClass: 'Symbol' } });
  const symbol = selected({ elements: [label] });
  expect(symbol.blocked('justification')).toMatch(/^A symbol label's text/);
  expect(symbol.blocked('leaderShape')).toBeNull();

  const dimension = selected({
    elements: [planElement('Dimension', 'd')],
    details: { d: { appearance: 'Linear' } },
  });
  expect(dimension.refusal('appearance', 'Elevation')).toMatch(/^Archicad does not switch/);
  expect(dimension.refusal('appearance', 'Baseline')).toBeNull();

  const level = selected({ elements: [planElement('LevelDimension', 'v')], details: { v: { dimForm: 7 } } });
  expect(level.value('dimForm')).toEqual(known('7'));
  expect(level.blocked('pen')).toMatch(/^The Archicad plugin cannot change a placed Level Dimension/);
});
