import { beforeEach, expect, test } from 'vitest';
import type { Document } from '../Document';
import type { CategoryId, Element } from '../elements';
import { type PlanView, planRecord } from '../planRecords';
import { planOf } from '../routes/plans';
import { seedDocument } from '../seed';
import { runBatch } from './runBatch';

let document: Document;
let plan: PlanView;
beforeEach(() => {
  document = seedDocument('/house.rvt', 'House', 1);
  const [ground] = document.levels();
  if (!ground) throw new Error('The house has a ground floor');
  plan = planOf(document, ground, {});
});

const all = (category: CategoryId, level: number | null = plan.level.id) =>
  [...document.elements.values()].filter((each) => each.category === category && each.level === level);

function create(kind: string, data: Readonly<Record<string, unknown>>): readonly Element[] {
  const operation = { op: 'revit.create', key: 'a', kind, data: { view: { id: plan.view?.id }, ...data } };
  const [outcome] = runBatch(document, { operations: [operation] }).results;
  return (outcome?.created ?? []).flatMap((id) => document.elements.get(id) ?? []);
}

const recordOf = (element: Element | undefined) => element && planRecord(document, element, plan);

test('tags all doors that have no tag in the view, but each only once', () => {
  const untagged = { category: 'OST_Doors' };
  // One door already has a tag.
  expect(create('Tag', { untagged })).toHaveLength(all('OST_Doors').length - 1);
  expect(create('Tag', { untagged })).toEqual([]);
  expect(document.undo('revit')?.deleted).toHaveLength(all('OST_Doors').length - 1);
});

test('tags name their element, which needs a tag family and must be visible in the view', () => {
  const [room] = all('OST_Rooms');
  const [tag] = create('Tag', { element: room?.id, point: [1, 1], orientation: 'vertical' });
  expect(recordOf(tag)).toMatchObject({
    kind: 'tag',
    text: `${room?.name}\n${room?.values.ROOM_NUMBER}`,
    orientation: 'vertical',
    tagged: [room?.id],
  });
  const upper = all('OST_Rooms', document.levels()[1]?.id)[0];
  expect(() => create('Tag', { element: upper?.id, point: [1, 1] })).toThrow('does not show');
  const [grid] = all('OST_Grids');
  expect(() => create('Tag', { element: grid?.id, point: [1, 1] })).toThrow('No tag family is loaded');
});

test('keynotes and spot elevations show the requested values', () => {
  const [wall] = all('OST_Walls');
  const keyed = (data: object) =>
    recordOf(create('Keynote', { element: wall?.id, point: [0, 0], ...data })[0]);
  expect(keyed({ source: 'element' })).toMatchObject({ text: '04 20 00' });
  expect(keyed({ source: 'user', key: 'W1' })).toMatchObject({ text: 'W1', keynote: { key: 'W1' } });
  expect(() => keyed({ source: 'user' })).toThrow('needs a key');

  const [floor] = all('OST_Floors');
  const at = (x: number, face = 'top') => ({ element: floor?.id, face, point: [x, 3] });
  const [spot] = create('SpotElevation', { ...at(3), leader: { bend: [4, 4], end: [5, 4] } });
  expect(recordOf(spot)).toMatchObject({ text: '±0.00', leader: { elbow: [4, 4], end: [5, 4] } });
  expect(recordOf(create('SpotElevation', at(3, 'bottom'))[0])?.text).toMatch(/^−0/);
  expect(() => create('SpotElevation', at(-90))).toThrow('no surface');
});
