import { beforeEach, expect, test } from 'vitest';
import { boundsOf, type Ring } from '../../geometry/points';
import type { Document } from '../Document';
import { planRecord } from '../planRecords';
import { planOf } from '../routes/plans';
import { seedDocument } from '../seed';
import { boxOf } from '../shapes';
import { runBatch } from './runBatch';

let document: Document;
beforeEach(() => {
  document = seedDocument('/house.rvt', 'House', 1);
});

function create(kind: string, at: Ring[number], data: Readonly<Record<string, unknown>> = {}) {
  const [ground] = document.levels();
  const place = { level: { id: ground?.id }, point: [at.x, at.y], name: 'New', number: '9', ...data };
  const expected = { room: { enclosed: true } };
  const operation = { op: 'revit.create', key: 'a', kind, data: place, expected };
  const [outcome] = runBatch(document, { operations: [operation] }).results;
  const element = document.elements.get(outcome?.created?.[0] ?? -1);
  if (!element || !ground) throw new Error('Nothing was made');
  return { element, warnings: outcome?.warnings, plan: planOf(document, ground, {}) };
}

const bath = () => {
  const element = [...document.elements.values()].find(({ name }) => name === 'Bath');
  if (element?.shape.kind !== 'room') throw new Error('The house has a bath');
  return element.shape;
};

test('a space fills its region up to its limits, and rooms in the same region cause a warning', () => {
  const { at, outline } = bath();
  const limits = { ROOM_UPPER_OFFSET: 2.2, ROOM_LOWER_OFFSET: 0.1 };
  const space = create('Space', at, { parameters: limits });
  expect(planRecord(document, space.element, space.plan)).toMatchObject({
    kind: 'space',
    room: { name: 'New', number: '9' },
  });
  const bounds = boundsOf(outline);
  const box = boxOf(document, space.element);
  expect([...(box?.min ?? []), ...(box?.max ?? [])].map((at) => at.toFixed(2))).toEqual(
    [bounds?.xMin, bounds?.yMin, 0.1, bounds?.xMax, bounds?.yMax, 2.2].map((at) => at?.toFixed(2)),
  );
  expect(space.warnings).toEqual([]);
  expect(create('Room', at).warnings).toEqual(['Multiple Rooms are in the same enclosed region.']);
});

test('refuses rooms outside the building or without height', () => {
  expect(() => create('Room', { x: -20, y: 0 })).toThrow('not as expected');
  expect(() => create('Room', bath().at, { parameters: { ROOM_UPPER_OFFSET: 0 } })).toThrow('upper limit');
});
